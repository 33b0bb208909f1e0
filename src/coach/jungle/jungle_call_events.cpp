/*
 * Writes jungle calls as JSON for three uses: the full record of an event, a short view of the
 * call that holds now, and a reminder that can be taken once. The first needs nothing but the
 * event; the other two go by the state and the time, and taking the reminder also empties
 * pending_event.
 */
#include "coach/jungle/jungle_call_events.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

// Serves events that were held back as well: deliveryStatus is skipped exactly when there is a
// skip reason.
Json build_jungle_call_event(const JungleCallEvent& event) {
    const JungleCall& call = event.call;
    return Json::object({{"eventKind", "jungle_call_event"},
                         {"schemaVersion", "jungle_call_event_v1"},
                         {"callEventId", event.call_event_id},
                         {"call", jungle_call_kind_name(call.kind)},
                         {"lane", call.lane},
                         {"objective", call.objective},
                         {"cycle", call.cycle},
                         {"instance", call.instance},
                         {"copyId", call.copy_id},
                         {"reason", call.reason},
                         {"reasonDetail", call.reason_detail},
                         {"reasonKind", event.reason_kind},
                         {"gameTime", call.game_time},
                         {"gameTimeMs", whole_ms(call.game_time)},
                         {"observedAtMs", call.observed_at_ms},
                         {"expiresAtMs", call.expires_at_ms},
                         {"deliveryStatus", event.skip_reason ? "skipped" : "observed"},
                         {"skipReason", event.skip_reason}});
}

Json jungle_call_json(const JungleCallState& state, std::uint64_t now_ms) {
    const JungleCall* call = active_jungle_call(state, now_ms);
    if (!call) return {};
    return Json::object({{"call", jungle_call_kind_name(call->kind)},
                         {"lane", call->lane},
                         {"objective", call->objective},
                         {"instance", call->instance}});
}

Json take_jungle_call_event(JungleCallState& state, std::uint64_t now_ms) {
    // Taken out before the checks, so an event that turns out late or outdated is dropped and not
    // tried again.
    const auto event = std::exchange(state.pending_event, {});
    // The event keeps the expiry it was made with, even if later ticks have renewed the active
    // call.
    if (!event || now_ms >= event->call.expires_at_ms) return {};
    const JungleCall& call = event->call;
    Json taken = Json::object({{"eventId", event->call_event_id},
                               {"call", jungle_call_kind_name(call.kind)},
                               {"lane", call.lane},
                               {"objective", call.objective},
                               {"instance", call.instance},
                               {"reason", call.reason},
                               {"reasonDetail", call.reason_detail},
                               {"observedAtMs", call.observed_at_ms},
                               {"expiresAtMs", call.expires_at_ms}});
    // The call may have ended or given way to another since the event was stored; the result is
    // null then.
    return match_jungle_call_event(state, taken, now_ms) ? taken : Json();
}

}
