/*
 * Fixes the start time and id of this run on first use and answers from that same object
 * afterwards.
 */
#include "services/diagnostics/session_identity.hpp"
#include "base/core/clock.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::diagnostics {

namespace {
struct DiagnosticSession {
    TimePoint started_at = system_clock().now();
    std::uint64_t started_at_ms = system_clock().unix_ms_u64();
    // Must stay below started_at_ms, as members are initialised in the order of their declaration.
    // A start at 255 ms in process 4660 gives "ff-00001234", which fits the signs the archive
    // allows in an id.
    std::string id = fmt::format("{:x}-{:08x}", started_at_ms, own_process_id());
};
const DiagnosticSession& session() {
    // The language runs this once, even when several threads ask first at the same time.
    static const DiagnosticSession session;
    return session;
}
}

const std::string& diagnostic_session_id() { return session().id; }
std::uint64_t diagnostic_session_started_at_ms() { return session().started_at_ms; }

std::optional<std::filesystem::path> diagnostic_sessions_dir() {
    auto folder = app_data_dir();
    if (!folder) return {};
    return *folder / "logs" / "diagnostic-sessions";
}

Json write_diagnostic_session_record() {
    // Not from the wall clock, which may be set while the program runs.
    const Duration uptime = system_clock().now() - session().started_at;
    return Json::object({{"schemaVersion", "diagnostic_session_v1"},
                         {"sessionId", session().id},
                         {"startedAtUnixMs", session().started_at_ms},
                         {"uptimeMs", uptime / 1ms}});
}

}
