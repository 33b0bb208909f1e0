#include "services/companion/session_state.hpp"
#include "base/core/missing.hpp"
#include "base/core/text.hpp"
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

SessionState::SessionState(std::uint64_t now_ms)
    : gateway{.last_change = {.at_ms = now_ms}},
      turn{.last_change = {.at_ms = now_ms}},
      transport(now_ms),
      last_change{.at_ms = now_ms} {}

void SessionState::set_phase(SessionPhase next, Change change) {
    phase = next;
    last_change = last_change_by(change);
}

void SessionState::set_persona(std::string_view slot, std::uint64_t now_ms) {
    const std::string_view given = trim(slot);
    if (given.empty()) return;
    persona = ascii_lower(given);
    last_change.at_ms = now_ms;
}

void SessionState::patch_transport(const Json& patch, std::uint64_t now_ms) {
    transport.apply(patch, now_ms);
    // Workers report every second and bring no code: then the last one has had its say, and may be outdated.
    const std::string_view code = json_trimmed_text(patch["gatewayCode"]).value_or("");
    if (one_of(code, {"901", "902", "queue_status", "wait_in_queue"})) {
        queue_waiting = true;
        set_phase(SessionPhase::queueing, {"transport_queue_wait", now_ms});
    } else if (one_of(code, {"900", "903", "queue_finish", "connection_success"})) {
        queue_waiting = false;
        if (phase == SessionPhase::queueing) set_phase(SessionPhase::idle, {"transport_queue_finish", now_ms});
    }
}

bool SessionState::apply_gateway_outcome(const Json& document, std::uint64_t now_ms) {
    const bool has_outcome = gateway.apply(document, now_ms), has_turn = turn.apply(document, now_ms);
    if (!has_outcome && !has_turn) return false;
    if (has_outcome) {
        queue_waiting = gateway.queue_waiting;
        phase = gateway.phase;
        reply_active &= !gateway.force_logout_required;
        Json context = Json::object();
        if (!gateway.last_code.empty()) context.set("gatewayCode", gateway.last_code);
        if (!gateway.last_message.empty()) context.set("gatewayMessage", gateway.last_message);
        transport.apply(context, now_ms);
    }
    if (has_turn) reply_active = turn.reply_active;
    last_change = {has_outcome ? "gateway_outcome_applied" : "turn_trace_applied", now_ms};
    return true;
}

bool SessionState::suppress_reply(std::string_view, std::uint64_t) {
    return missing<"companion: replies on the screen", bool>();
}

Json SessionState::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_session_state_v1"},
                         {"phase", to_text(phase)},
                         {"personaSlot", persona},
                         {"queueWaiting", queue_waiting},
                         {"replyActive", reply_active},
                         {"gatewayOutcome", gateway.to_json()},
                         {"turnTrace", turn.to_json()},
                         {"transportContext", transport.to_json()},
                         {"lastTransitionReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

}
