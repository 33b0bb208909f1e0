/*
 * Holds the newest 24 records of one kind, oldest first, and builds a snapshot in which the latest
 * of them also stands alone, null while there is none.
 */
#include "services/diagnostics/postgame_failures.hpp"
#include "services/diagnostics/session_identity.hpp"

namespace tarnivel::diagnostics {

void PostgameFailures::record_postgame_generation_error(Json record) {
    constexpr std::size_t capacity = 24;
    if (std::as_const(record)["kind"] != "postgame_generation_error") return;
    recent_.push_back(std::move(record));
    // Each call adds one record at most, so one removal is enough to keep the bound.
    if (recent_.size() > capacity) recent_.pop_front();
}

Json PostgameFailures::snapshot() const {
    return Json::object({{"schemaVersion", "postgame_generation_diagnostic_timeline_v1"},
                         {"diagnosticSessionId", diagnostic_session_id()},
                         {"lastFailure", recent_.empty() ? Json() : recent_.back()},
                         {"recent", Json::Items(recent_.begin(), recent_.end())}});
}

}
