#include "services/companion/reply_state.hpp"
#include <algorithm>
#include <limits>
#include <utility>
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::size_t preview_length = 240;

const Json& item_in(const Json& document) {
    for (const char* const key : {"downlinkItem", "downlink_item", "item"})
        if (!document[key].is_null()) return document[key];
    const Json& first = document["items"][0];
    return first.is_null() ? document : first;
}

std::string text_in(std::initializer_list<Place> places) {
    return std::string(first_of(places, json_trimmed_text).value_or(""));
}

std::string said(std::string_view reason, std::string_view otherwise) {
    const std::string_view given = trim(reason);
    return std::string(given.empty() ? otherwise : given);
}

}

ReplyDownlink::ReplyDownlink(const Json& document)
    : item(item_in(document)),
      reply(item["reply"].is_null() ? item : item["reply"]),
      turn_id(
          first_of({{item, {"replyTurnId", "reply_turn_id", "itemId", "item_id"}}}, json_trimmed_text).value_or("")) {}

bool ReplyState::is_being_given() const {
    return phase == Phase::replying || phase == Phase::transport_ended || phase == Phase::playback_draining;
}

bool ReplyState::is_meant(std::string_view id) const {
    const std::string_view wanted = trim(id);
    return wanted.empty() || wanted == turn_id;
}

bool ReplyState::apply(const Json& document, std::string_view current_persona, std::uint64_t now_ms) {
    const ReplyDownlink downlink(document);
    const Json &item = downlink.item, &reply = downlink.reply;
    const auto name = json_trimmed_text(item["message"]["name"]), route = json_trimmed_text(item["route"]);
    if (name && route && name != "reply" && route != "reply") return false;
    const auto text = first_of({{reply, {"text"}}, {item, {"text"}}}, json_trimmed_text);
    if (!text && downlink.turn_id.empty()) return false;

    const Keys persona_session = {"personaSessionId", "persona_session_id", "bbsid"};
    ReplyState next;
    next.turn_id = downlink.turn_id;
    next.source_item_id = text_in({{item, {"sourceItemId", "source_item_id"}}});
    next.persona_session_id = text_in({{reply, persona_session}, {item, persona_session}});
    next.session_id = text_in({{item, {"sessionId", "session_id"}}});
    next.persona = first_of({{item, {"personaSlot", "persona_slot"}}}, json_trimmed_text).value_or(current_persona);
    next.text_length = static_cast<std::uint32_t>(
        std::min<std::size_t>(count_characters(text.value_or("")), std::numeric_limits<std::uint32_t>::max()));
    next.text_preview = first_characters(text.value_or(""), preview_length);
    next.state = text_in({{reply, {"state"}}});
    next.emotion = text_in({{reply, {"emotion"}}});
    next.gesture = text_in({{reply, {"gesture"}}});
    if (!next.persona_session_id.empty() && next.persona_session_id == persona_session_id) {
        next.persona_session_ended = persona_session_ended;
        next.persona_session_ended_at_ms = persona_session_ended_at_ms;
        next.persona_session_end_reason = std::move(persona_session_end_reason);
    }
    next.transport_ended = first_of({{reply, {"isEnd", "is_end"}}}, read_patch_bool).value_or(false);
    next.phase = next.transport_ended ? Phase::transport_ended : Phase::replying;
    if (next.transport_ended) next.transport_ended_at_ms = next.drain_expected_at_ms = now_ms;
    next.last_change = {"reply_downlink_applied", now_ms};
    *this = std::move(next);
    return true;
}

bool ReplyState::interrupt(std::string_view id, Change change) {
    if (!is_meant(id) || !is_being_given()) return false;
    phase = Phase::interrupted;
    playback_end_reason = said(change.reason, "reply_interrupted");
    last_change = {"reply_interrupted", change.now_ms};
    return true;
}

bool ReplyState::finish_playback(std::string_view id, Change change) {
    if (!exists() || !is_meant(id) || !is_being_given()) return false;
    phase = persona_session_ended ? Phase::persona_ended : Phase::playback_drained;
    drained_at_ms = change.now_ms;
    playback_end_reason = said(change.reason, "reply_playback_drained");
    last_change = {"reply_playback_drained", change.now_ms};
    return true;
}

bool ReplyState::suppress(Change change) {
    if (!exists() || !is_being_given()) return false;
    phase = Phase::suppressed;
    drain_expected_at_ms.reset();
    drained_at_ms.reset();
    suppression_reason = said(change.reason, "reply_suppressed");
    last_change = {"reply_suppressed", change.now_ms};
    return true;
}

ReplyState::PersonaEnd ReplyState::end_persona_session(std::string_view session, std::string_view id, Change change) {
    const std::string_view ended = trim(session);
    if (!exists()) return PersonaEnd::reply_missing;
    if (ended.empty() || persona_session_id.empty()) return PersonaEnd::persona_session_missing;
    if (ended != persona_session_id) return PersonaEnd::persona_session_mismatch;
    if (!is_meant(id)) return PersonaEnd::reply_item_mismatch;
    if (persona_session_ended) return PersonaEnd::already_applied;
    persona_session_ended = true;
    persona_session_ended_at_ms = change.now_ms;
    persona_session_end_reason = said(change.reason, "server_end");
    if (phase == Phase::playback_drained) phase = Phase::persona_ended;
    last_change = {"persona_session_end_received", change.now_ms};
    return PersonaEnd::applied;
}

Json ReplyState::to_json() const {
    constexpr std::string_view phases[] = {
        "idle",          "replying",    "transport_ended", "playback_draining", "playback_drained",
        "persona_ended", "interrupted", "suppressed"};
    return Json::object({{"schemaVersion", "tarnivel_companion_session_reply_state_v1"},
                         {"phase", phases[std::to_underlying(phase)]},
                         {"replyTurnId", turn_id},
                         {"sourceItemId", source_item_id},
                         {"personaSessionId", persona_session_id},
                         {"sessionId", session_id},
                         {"personaSlot", persona},
                         {"replyTextPreview", text_preview},
                         {"replyTextLength", text_length},
                         {"state", state},
                         {"emotion", emotion},
                         {"gesture", gesture},
                         {"transportEndReceived", transport_ended},
                         {"replyTransportEndAtMs", transport_ended_at_ms},
                         {"playbackDrainExpectedAtMs", drain_expected_at_ms},
                         {"playbackDrainEndAtMs", drained_at_ms},
                         {"personaSessionEndReceived", persona_session_ended},
                         {"personaSessionEndAtMs", persona_session_ended_at_ms},
                         {"lastPersonaSessionEndReason", persona_session_end_reason},
                         {"lastPlaybackEndReason", playback_end_reason},
                         {"lastSuppressionReason", suppression_reason},
                         {"lastTransitionReason", last_change.reason},
                         {"updatedAtMs", last_change.at_ms}});
}

std::string_view to_text(ReplyState::PersonaEnd outcome) {
    constexpr std::string_view names[] = {"applied",
                                          "already_applied",
                                          "reply_missing",
                                          "persona_session_missing",
                                          "persona_session_mismatch",
                                          "reply_item_mismatch"};
    return names[std::to_underlying(outcome)];
}

}
