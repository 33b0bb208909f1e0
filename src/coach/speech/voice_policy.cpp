/*
 * Judges a line from its card, the voice's state and the time that the caller passes in: what kind
 * it is, whether it may speak now, and what it counts for in the budget. The lease is decided from
 * priorities and two end times, while the player's health and fights are weighed by separate
 * checks that a caller combines with it. The questions about a card's kind feed the busy checks
 * and the budget. Most functions just read; the companion cap and the budget ledger are what gets
 * changed here.
 */
#include "coach/speech/voice_policy.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/speech/decision_speech.hpp"

namespace tarnivel::coach {

namespace {

using enum DecisionKind;
using LineClass = VoiceBudgetLedger::LineClass;

// The first is how long a narration keeps its place after it met a short speech, the second the
// age at which a tick no longer counts. A tick exactly 3000 ms old is already too old.
constexpr std::uint64_t hold_ms = 2500, tick_holds_ms = 3000;
constexpr std::uint64_t pressing_priority = 90;  // said whatever happens to the player

bool is_any_of(const Json& card, std::initializer_list<DecisionKind> kinds) {
    return std::ranges::any_of(kinds, [&](DecisionKind kind) { return is_voice_payload(kind, card); });
}

std::string_view companion_kind(const Json& card) { return text_of(card["companionVoiceDecision"]["kind"]); }
bool is_great_moment(std::string_view kind) { return kind == "win" || kind == "loss" || kind == "penta"; }

bool still_plays(const VoicePlayback& playing, std::uint64_t now_ms) { return now_ms < playing.playing_until_ms; }

// A narration never cuts short advice.
bool is_interruptible_short_speech(bool is_narration, const VoicePlayback& playing, std::uint64_t now_ms) {
    // The companion's own lines are left out, so a narration that meets one goes through the
    // ordinary comparison of priorities instead.
    return is_narration && still_plays(playing, now_ms) &&
           playing.payload["speech"]["schemaVersion"].as_text() == "coach_short_speech_v1" &&
           !is_voice_payload(companion, playing.payload);
}

}

// The order of the checks matters: first the place that somebody holds, then whether anything is
// spoken, then the narration's courtesy to a short speech, and priorities last. The lease in the
// answer replaces the caller's, so one that has run out disappears with the next decision.
VoiceLeaseAnswer decide_voice_lease(std::uint64_t priority, bool is_narration,
                                    const std::optional<VoicePlayback>& playing, const std::optional<HeldLease>& held,
                                    std::uint64_t now_ms) {
    using enum VoiceLeaseDecision;
    const std::optional<HeldLease> still_held = held && now_ms < held->until_ms ? held : std::nullopt;
    // An equal priority gets past the held place. With 70 held until 10000, a line of 60 waits at
    // 9999 and is free of it at 10000. A narration isn't stopped by it, and takes it away when the
    // voice is free.
    if (still_held && priority < still_held->priority && !is_narration) return {wait, still_held};
    if (!playing) return {speak, is_narration ? std::nullopt : still_held};
    // This comes before the priorities are compared, so even a more important narration waits. At
    // 10000 it holds its place until 12500, and other lines of lower priority wait meanwhile.
    if (is_interruptible_short_speech(is_narration, *playing, now_ms))
        return {wait, HeldLease{priority, now_ms + hold_ms}};
    // A tie goes to the line that is spoken. Once its time is over even a lower priority gets
    // preempt, not speak, because the playback is still on record and has to be cleared first.
    const bool waits = priority <= playing->priority && still_plays(*playing, now_ms);
    return {waits ? wait : preempt, still_held};
}

bool is_mainline_narration(const Json& card) { return card["schemaVersion"].as_text() == "mainline_narration_v1"; }

bool is_custom_coach_notice(const Json& card) {
    return card["coachNoticeDecision"]["kind"].as_text() == "custom" && is_voice_payload(coach_notice, card);
}

bool is_voice_decision_event(const Json& card) {
    return is_any_of(card, {coach_notice, advisor_notice, equipment_notice, ward_notice, companion, live_question});
}

// Custom notices are asked for first: they are coach notices too and would otherwise end up as
// audio_only. A companion line counts against the companion as well, unless it tells of a great
// moment or passes the mayhem test.
LineClass voice_event_priority_class(const Json& card) {
    if (is_any_of(card, {advisor_notice, live_question}) || is_custom_coach_notice(card)) return LineClass::exempt;
    if (is_voice_payload(companion, card))
        return is_great_moment(companion_kind(card)) || is_mayhem_companion_line(card["companionVoiceDecision"])
                   ? LineClass::exempt
                   : LineClass::audio_with_companion;
    return is_voice_decision_event(card) ? LineClass::audio_only : LineClass::ordinary;
}

bool is_exempt_from_busy_wait(const Json& card, std::optional<double> health, std::optional<bool> is_dead) {
    // What is known of death outweighs the health. Without it, a health of exactly 0 means dead,
    // while an unknown health doesn't.
    const bool dead = is_dead.value_or(health == 0.0);
    if (is_any_of(card, {lane_return, live_question}) || is_custom_coach_notice(card)) return true;
    if (is_voice_payload(companion, card)) {
        const std::string_view kind = companion_kind(card);
        // A great moment needs a known health, whatever its value. Every companion line is settled
        // in this block and can't reach the rule for the living below.
        if (health && is_great_moment(kind)) return true;
        return dead && (kind == "death_streak" || kind == "death");
    }
    // Unknown health counts as 0 here, so these notices get no exemption until the player is known
    // to be alive.
    return health.value_or(0) > 0 && !dead && is_any_of(card, {advisor_notice, equipment_notice, ward_notice});
}

bool should_defer_for_player_state(const CoachVoiceState& state, const Json& card, std::uint64_t priority,
                                   bool is_renewal, std::uint64_t now_ms) {
    // A narration looks at the health trend alone, not at the busy time or its priority. Beginning
    // takes a steady trend; going on just takes the absence of a burst, so a small change doesn't
    // stop what has begun.
    if (is_mainline_narration(card))
        return is_renewal ? state.narration_calm.health_trend_in_burst(now_ms)
                          : !state.narration_calm.health_trend_is_steady(now_ms);
    return now_ms < state.busy_until_ms && priority < pressing_priority &&
           !is_exempt_from_busy_wait(card, state.health, state.is_dead);
}

// A narration gives way to a burst even if lost_health is false. Other lines need lost health, a
// priority below 90 and no exemption, judged by the player's present state and not by that at
// their start.
bool should_interrupt_playback(const CoachVoiceState& state, const VoicePlayback& playing, bool lost_health,
                               std::uint64_t now_ms) {
    if (is_mainline_narration(playing.payload)) return state.narration_calm.health_trend_in_burst(now_ms);
    return lost_health && playing.priority < pressing_priority &&
           !is_exempt_from_busy_wait(playing.payload, state.health, state.is_dead);
}

bool teaching_notice_follows_playback(const Json& card, const Json& playing_card) {
    const std::string_view rule = text_of(card["coachNoticeDecision"]["ruleId"]);
    const bool narrates = is_mainline_narration(playing_card);
    if (rule.starts_with("mid-teach-")) return narrates;
    if (!rule.starts_with("jungle-teach-")) return false;
    const Json& game_id = card["voiceContext"]["gameId"];
    // Two cards without a game would compare as equal, so an empty id is ruled out first. The
    // mid-teach rules above don't compare games at all.
    if (text_of(game_id).empty() || playing_card["voiceContext"]["gameId"] != game_id) return false;
    return narrates || text_of(playing_card["coachNoticeDecision"]["ruleId"]).starts_with("opening-book-");
}

bool is_tick_narration_current(const CoachVoiceState& state, const Json& card, std::uint64_t now_ms) {
    // The time is compared before the subtraction, which would wrap round for a tick that lies
    // ahead. A narration of a tick at 5000 is current up to 7999.
    return is_mainline_narration(card) && card["loading"].as_bool() == true && !state.tick_narration_game_id.empty() &&
           card["voiceContext"]["gameId"].as_text() == state.tick_narration_game_id &&
           now_ms >= state.tick_narration_at_ms && now_ms - state.tick_narration_at_ms < tick_holds_ms;
}

bool voice_tick_stale(const CoachVoiceState& state, const Json& card, std::uint64_t now_ms) {
    // A current tick narration passes even while the state has no game id, which would make other
    // cards stale. A last tick that lies ahead of now isn't taken for old.
    if (is_tick_narration_current(state, card, now_ms)) return false;
    const bool is_old = now_ms >= state.last_tick_at_ms && now_ms - state.last_tick_at_ms >= tick_holds_ms;
    return is_old || state.game_id.empty();
}

bool playback_companion_cap(CoachVoiceState& state, std::string_view label, std::string_view token,
                            const Json& receipt) {
    const auto& playing = state.current_playback;
    // Label and token must both fit before the receipt is handed on, so a late report about an
    // earlier line doesn't reach the cap.
    return playing && playing->label == label && playing->token == token &&
           state.companion_cap.admit_companion_voice_receipt(token, playing->payload, receipt);
}

// A card without a usable estimate is counted as 8 seconds. Urgency is read just for lines that
// aren't the companion's, so a companion card can't claim it.
VoiceBudgetLedger::Line budget_line_of(const Json& card) {
    constexpr std::uint64_t usual_ms = 8000;
    const Json& speech = card["speech"];
    VoiceBudgetLedger::Line line{.duration_ms = speech["estimatedDurationMs"].as_u64().value_or(usual_ms)};
    if (is_voice_payload(companion, card)) {
        line.exempt_from_ordinary = line.companion = true;
    } else {
        line.urgent = speech["urgent"].as_bool() == true;
        line.exempt_from_ordinary = is_voice_decision_event(card);
    }
    return line;
}

std::string phase_notice_key(const Json& notice) {
    return fmt::format("{}:{}:{}", text_of(notice["gameId"]), text_of(notice["role"]), text_of(notice["eventKey"]));
}

void record_voice_budget_use(VoiceBudgetLedger& budget, const std::string& key, const Json& card,
                             std::uint64_t now_ms) {
    budget.record_voice_line(key, now_ms, budget_line_of(card));
}

}
