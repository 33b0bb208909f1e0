/*
 * Turns what opponents do into notice cards and lane return timers, using memories kept in the
 * live state. Outside a match it drops the lane and ward memories and leaves early. In a match the
 * evaluators run first, whatever the settings say, and the settings then decide which of their
 * findings become cards. All cards go through finished, which adds the common fields and prepares
 * their speech.
 */
#include "coach/runtime/status/match_notices_stage.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/lanes/return_runtime.hpp"
#include "coach/speech/copy.hpp"
#include "coach/speech/decision_speech.hpp"

namespace tarnivel::coach {

namespace {

// Milliseconds an equipment or ward card stays up; lane returns are voice only and carry no
// duration.
constexpr int shown_ms = 5000;

// Takes the card by value and completes it in place. Locale and show are set before the speech is
// finalized, so that step works on the whole card.
NoticeCard finished(NoticeCard::Kind kind, Json card, const TickView& tick, const StatusConditions& conditions) {
    card.set("show", true);
    card.set("locale", conditions.locale);
    finalize_decision_speech(card, tick.game_key, match_role_label(tick.role), tick.now_ms);
    return {kind, std::move(card)};
}

}

void tell_match_notices(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                        StatusOutcome& outcome) {
    LaneOpportunityState& lanes = state.lanes.opportunity;
    // An empty game key counts as no match even while the client says a game is on, because the
    // memories below are tied to that key.
    const bool in_match = conditions.in_game && !tick.game_key.empty(), is_english = conditions.locale == "en-US";
    if (!in_match) {
        // Cleared before the timers are built, so none from the last match remain in them.
        clear_lane_return_state(lanes);
        state.notices.wards = {};
        outcome.lane_return_timers = lane_return_timers(lanes, tick.game_key, tick.now_ms, false);
        return;
    }

    // The key joins game, role and champion, so a change in any of the three gives the lane memory
    // a different key.
    const auto returns = run_lane_return_runtime(
        lanes, tick, fmt::format("{}:{}:{}", tick.game_key, tick.role, tick.match.own_champion()));
    // The last argument is true only on Summoner's Rift; the returns themselves are evaluated on
    // any map.
    outcome.lane_return_timers =
        lane_return_timers(lanes, tick.game_key, tick.now_ms, conditions.map_id == summoners_rift);
    // Both evaluators are called before the settings are looked at, so their memories keep up
    // while notices are off. What they find in such a tick is dropped with it, not queued.
    const auto purchases = evaluate_equipment_notice(state.notices.equipment, tick);
    const auto wards = evaluate_ward_notice(state.notices.wards, tick);

    if (conditions.returns_are_spoken)
        for (const Json& decision : returns)
            outcome.notices.push_back(finished(NoticeCard::Kind::lane_return,
                                               Json::object({{"displayMode", "voice_only"},
                                                             {"trigger", "enemy_lane_return"},
                                                             {"laneReturnDecision", decision}}),
                                               tick, conditions));
    // Concerns purchases and wards only. Spoken returns have their own switch and are already in
    // the outcome by now.
    if (!conditions.opponents_are_told) return;
    for (const Json& notice : purchases) {
        Json card = Json::object({{"displayMode", "equipment_notice"},
                                  {"trigger", "enemy_equipment_change"},
                                  {"primaryTip", equipment_notice_speech_text(notice, is_english)},
                                  {"displayDurationMs", shown_ms},
                                  {"equipmentNoticeDecision", notice}});
        // The lineup memory has to see the card before it is moved into finished on the next line.
        lineup_cues_observe_decisions(state.notices.lineup, card, tick.game_key, tick.now_ms);
        outcome.notices.push_back(finished(NoticeCard::Kind::equipment, std::move(card), tick, conditions));
    }
    for (const Json& notice : wards)
        outcome.notices.push_back(finished(NoticeCard::Kind::ward,
                                           Json::object({{"displayMode", "ward_notice"},
                                                         {"trigger", "enemy_control_ward_inventory_decrease"},
                                                         {"primaryTip", ward_notice_speech_text(notice, is_english)},
                                                         {"displayDurationMs", shown_ms},
                                                         {"wardNoticeDecision", notice}}),
                                           tick, conditions));
}

}
