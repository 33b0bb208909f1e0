#include "services/companion/session_state.hpp"
#include "base/core/text.hpp"
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

SessionState::SessionState(std::uint64_t now_ms)
    : reply{.last_change = {.at_ms = now_ms}},
      gateway{.last_change = {.at_ms = now_ms}},
      model_lane{.last_change = {.at_ms = now_ms}},
      turn{.last_change = {.at_ms = now_ms}},
      provider_policy{.last_change = {.at_ms = now_ms}},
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
    const bool has_outcome = gateway.apply(document, now_ms), has_lane = model_lane.apply(document, now_ms),
               has_turn = turn.apply(document, now_ms), has_policy = provider_policy.apply(document, now_ms);
    if (!has_outcome && !has_lane && !has_turn && !has_policy) return false;
    if (has_outcome) {
        queue_waiting = gateway.queue_waiting;
        phase = gateway.phase;
        reply_active &= !gateway.force_logout_required;
        second_window_active &= !gateway.force_logout_required;
        main_screen_streaming &= !gateway.force_logout_required && !gateway.runtime_suspended;
        Json context = Json::object();
        if (!gateway.last_code.empty()) context.set("gatewayCode", gateway.last_code);
        if (!gateway.last_message.empty()) context.set("gatewayMessage", gateway.last_message);
        transport.apply(context, now_ms);
    }
    if (has_turn) follow_turn();
    last_change = has_outcome ? gateway.last_change
                  : has_lane  ? model_lane.last_change
                  : has_turn  ? turn.last_change
                              : provider_policy.last_change;
    return true;
}

void SessionState::follow_turn() {
    reply_active = turn.reply_active;
    main_screen_streaming = turn.main_screen_source_active;
    second_window_active = turn.second_window_running || turn.second_window_source_selected;
}

bool SessionState::apply_reply(const Json& document, std::uint64_t now_ms) {
    if (!reply.apply(document, persona, now_ms)) return false;
    if (!reply.session_id.empty()) id = reply.session_id;
    if (!reply.persona.empty()) persona = reply.persona;
    reply_active = true;
    phase = SessionPhase::replying;
    last_change = reply.last_change;
    return true;
}

void SessionState::follow_reply_end() {
    reply_active = false;
    if (phase == SessionPhase::replying) phase = SessionPhase::idle;
    last_change = reply.last_change;
}

bool SessionState::interrupt_reply(std::string_view reply_id, Change change) {
    const bool ended = reply.interrupt(reply_id, change);
    if (ended) follow_reply_end();
    return ended;
}

bool SessionState::finish_reply_playback(std::string_view reply_id, Change change) {
    const bool ended = reply.finish_playback(reply_id, change);
    if (ended) follow_reply_end();
    return ended;
}

bool SessionState::suppress_reply(Change change) {
    const bool ended = reply.suppress(change);
    if (ended) follow_reply_end();
    return ended;
}

ReplyState::PersonaEnd SessionState::end_persona_session(std::string_view session, std::string_view reply_id,
                                                         Change change) {
    const auto outcome = reply.end_persona_session(session, reply_id, change);
    if (outcome != ReplyState::PersonaEnd::applied) return outcome;
    if (reply.phase == ReplyState::Phase::persona_ended) follow_reply_end();
    last_change = reply.last_change;
    return outcome;
}

Json SessionState::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_session_state_v1"},
                         {"phase", to_text(phase)},
                         {"sessionId", id},
                         {"personaSlot", persona},
                         {"queueWaiting", queue_waiting},
                         {"mainScreenStreaming", main_screen_streaming},
                         {"secondWindowActive", second_window_active},
                         {"replyActive", reply_active},
                         {"reply", reply.to_json()},
                         {"gatewayOutcome", gateway.to_json()},
                         {"modelLane", model_lane.to_json()},
                         {"turnTrace", turn.to_json()},
                         {"providerPolicyAudit", provider_policy.to_json()},
                         {"transportContext", transport.to_json()},
                         {"lastTransitionReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

}
