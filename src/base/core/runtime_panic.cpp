#include "base/core/runtime_panic.hpp"
#include <exception>
#include <utility>
#include "base/core/log.hpp"

namespace tarnivel {

namespace {
constexpr log::Target target{"tarnivel_app_lib::runtime_panic"};
constexpr std::uint64_t quiet_ms = 60'000;
}

void install_panic_hook(FailureHook record_panic_marker) {
    static std::atomic<bool> installed = false;
    if (installed.exchange(true)) return;
    static PanicLog& log = *new PanicLog(system_clock(), std::move(record_panic_marker), set_failure_hook({}));
    set_failure_hook([](const Failure& failure) { log.handle_panic(failure); });

    // An exception that no edge can catch ends the program; the log still says which.
    static const std::terminate_handler end = std::get_terminate();
    std::set_terminate([] {
        if (std::current_exception()) report_current_failure("the end of the program");
        end();
    });
}

void PanicLog::handle_panic(const Failure& failure) {
    if (record_panic_marker_) record_panic_marker_(failure);

    const std::uint64_t now = clock_.unix_ms_u64();
    std::uint64_t last = last_logged_ms_;
    const bool quiet = last != 0 && (now < last || now - last < quiet_ms);
    if (quiet || !last_logged_ms_.compare_exchange_strong(last, now)) {
        ++suppressed_;
        return;
    }
    log::error(target, "global panic hook captured a panic",
               {{"location", failure.location()},
                {"payload", failure.payload},
                {"suppressed", suppressed_.exchange(0)},
                {"backtrace", failure.backtrace}});
    previous_(failure);
}

}
