/*
 * Runs a piece of storage work and turns a thrown std::exception into an empty result and a
 * warning, so that the caller can put its own fallback in place. Anything thrown that isn't a
 * std::exception passes through.
 */
#include "services/recording/storage/storage_failure.hpp"
#include "base/core/clock.hpp"
#include "base/core/log.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/log_limiter.hpp"

namespace tarnivel::recording {

namespace {
constexpr log::Target target{"tarnivel_app_lib::recording"};
}

std::optional<Json> or_storage_failure(std::string_view kind, std::string_view message,
                                       const std::function<Json()>& work) {
    try {
        return work();
    } catch (const std::exception& failure) {
        const std::string code = error_code_from_message(failure.what());
        // Kind and code together make the key, so one failure that keeps coming back doesn't
        // silence a different one.
        if (const auto held_back =
                admit_recording_diagnostic_log(fmt::format("{}:{}", kind, code), system_clock().unix_ms_u64()))
            log::warn(target, message, {{"error_code", code}, {"suppressed_since_last", *held_back}});
        return {};
    }
}

}
