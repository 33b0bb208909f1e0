/*
 * Decides whether a card's warning of danger stays unspoken, and numbers the episodes that give a
 * later warning a new key. danger_speech_paused() only judges; apply_voice_availability() blanks
 * the card that it finds. track_danger_episode() is fed one status after another and keeps its
 * memory in the caller's DangerEpisodeState.
 */
#include "coach/speech/danger_warnings.hpp"
#include <algorithm>
#include <array>
#include "coach/speech/decision_copy.hpp"

namespace tarnivel::coach {

namespace {

// While false, danger cards are silenced; true makes danger_speech_paused() return false for every
// card.
constexpr bool automatic_danger_reminders = false;

// A call counts for 1500 ms: observed at 8500 it holds at 10000, not at 10001. Testing `*observed
// <= now_ms` first keeps the unsigned subtraction from wrapping.
bool still_calls(const Json& action, std::string_view verdict, std::uint64_t now_ms) {
    constexpr std::uint64_t fresh_ms = 1500;
    const auto observed = action["observedAtMs"].as_u64(), expires = action["expiresAtMs"].as_u64();
    return action["verdict"].as_text() == verdict && !action["candidateAction"].as_text().value_or("").empty() &&
           observed && *observed <= now_ms && now_ms - *observed <= fresh_ms && expires && *expires > now_ms;
}

void end_episode(DangerEpisodeState& state) { state.active = state.sustained = false; }

}

bool danger_speech_paused(const Json& card) {
    constexpr std::array decisions{"laneReturnDecision", "coachNoticeDecision",     "advisorNoticeDecision",
                                   "wardNoticeDecision", "equipmentNoticeDecision", "countdownDecision",
                                   "reminderDecision"};
    if (automatic_danger_reminders || !card.is_object()) return false;
    for (const char* speech : {"speech", "tts"})
        if (card[speech]["semanticKey"].as_text().value_or("").starts_with("danger:")) return true;
    // A card with one of these decisions speaks of that, so danger in its status is no reason to
    // silence it.
    if (std::ranges::any_of(decisions, [&](const char* decision) { return card[decision].is_object(); })) return false;
    for (const Json* part : {&card, &card["liveDecision"], &card["live_decision"]})
        if (const Json& action = action_decision_evidence(*part); !action.is_null())
            return action["verdict"].as_text() == "danger";
    return false;
}

bool apply_voice_availability(Json& card) {
    if (!danger_speech_paused(card)) return false;
    const Json silent = Json::object({{"enabled", false}, {"suppressionReason", "danger_reminders_paused"}});
    card.set("speech", silent);
    card.set("tts", silent);
    for (const char* text :
         {"primaryTip", "primary_tip", "text", "riskTip", "risk_tip", "secondaryTip", "secondary_tip"})
        card.set(text, "");
    card.set("suppressed", true);
    return true;
}

void track_danger_episode(DangerEpisodeState& state, Json& card, std::string_view verdict, std::uint64_t now_ms) {
    constexpr std::uint64_t longest_gap_ms = 1500, sustained_from_ms = 3000;
    const bool goes_on = state.active && now_ms >= state.last_seen_ms && now_ms - state.last_seen_ms <= longest_gap_ms;
    if (verdict == "prepare" || verdict == "go") {
        if (!still_calls(action_decision_evidence(card), verdict, now_ms)) return end_episode(state);
        if (!goes_on) state.started_at_ms = now_ms;
        state.active = true;
        state.last_seen_ms = now_ms;
        // Calls at 1000, 2500 and 4000 leave gaps of 1500, just short enough, and the last one
        // makes the run sustained.
        state.sustained = now_ms - state.started_at_ms >= sustained_from_ms;
        return;
    }
    if (verdict == "danger" && std::as_const(card)["speech"]["urgent"].as_bool() == true) {
        // Only the first danger after a sustained run raises the count, since end_episode() clears
        // `sustained`; a repeat gets the old number.
        if (state.sustained && goes_on) ++state.episodes;
        if (const auto key = std::as_const(card)["speech"]["semanticKey"].as_text())
            card.member("speech").set("semanticKey", fmt::format("{}:native_episode:{}", *key, state.episodes));
    }
    end_episode(state);
}

}
