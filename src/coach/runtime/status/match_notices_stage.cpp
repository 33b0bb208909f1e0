#include "coach/runtime/status/match_notices_stage.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/map_geometry.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/company.hpp"
#include "coach/lanes/return_runtime.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/speech/copy.hpp"
#include "coach/speech/decision_speech.hpp"

namespace tarnivel::coach {

namespace {

constexpr int shown_ms = 5000;

NoticeCard finished(NoticeCard::Kind kind, Json card, const TickView& tick, const StatusConditions& conditions) {
    card.set("show", true);
    card.set("locale", conditions.locale);
    finalize_decision_speech(card, tick.game_key, match_role_label(tick.role), tick.now_ms);
    return {kind, std::move(card)};
}

// Nobody is at him, and he doesn't lie dead.
bool is_quiet(const Json& battlefield, const LiveMatch& match) {
    return match.own_dead() != true && may_send(Errand::leave, battlefield, match);
}

// Whether he is where his opponent returns to; whoever isn't seen may be.
bool is_at_his_lane(const Json& battlefield, const TickView& tick) {
    // Of 262 looks at laners out of their base, 244 were within 2,000 of their lane and only 6 more within 3,000.
    constexpr double near = 2500;
    const auto x = battlefield["me"][0].as_f64(), y = battlefield["me"][1].as_f64();
    const auto lane = role_lane_word(tick.role);
    return !x || !y || !lane ||
           (!is_in_own_base(battlefield, tick.match) && lane_region_distance(*lane, {*x, *y}).value_or(0) <= near);
}

// An opponent's return is news for who can use it: it waits for him until the opponent is there.
std::vector<Json> returns_to_tell(CoachLiveState& state, const TickView& tick, const Json& battlefield) {
    LaneOpportunityState& lanes = state.lanes.opportunity;
    std::vector<Json>& waiting = state.notices.returns;
    std::ranges::move(run_lane_return_runtime(
                          lanes, tick, fmt::format("{}:{}:{}", tick.game_key, tick.role, tick.match.own_champion())),
                      std::back_inserter(waiting));
    constexpr std::uint64_t spoken_in_ms = 4000;
    std::erase_if(waiting,
                  [&](const Json& each) { return !lane_return_event(lanes, each, tick.now_ms + spoken_in_ms); });
    const bool is_moment = !waiting.empty() && is_quiet(battlefield, tick.match) && is_at_his_lane(battlefield, tick);
    return is_moment ? std::exchange(waiting, {}) : std::vector<Json>();
}

bool is_purchase(const Json& notice) { return text_of(notice["schemaVersion"]) == "equipment_notice_v1"; }

// A reminder of his has said that the opponent has that item. Where a ward of his may stand is news each time.
bool is_told_by_reminder(const Json& notice, const ReminderEngineState& reminders) {
    const auto item = notice["itemId"].as_u64();
    return is_purchase(notice) && item &&
           reminders.told_items.contains(fmt::format("{}:{}", text_of(notice["targetChampion"]), *item));
}

Json card_of(const Json& notice, bool is_english) {
    const bool is_bought = is_purchase(notice);
    return Json::object({{"displayMode", is_bought ? "equipment_notice" : "ward_notice"},
                         {"trigger", is_bought ? "enemy_equipment_change" : "enemy_control_ward_inventory_decrease"},
                         {"primaryTip", is_bought ? equipment_notice_speech_text(notice, is_english)
                                                  : ward_notice_speech_text(notice, is_english)},
                         {"displayDurationMs", shown_ms},
                         {is_bought ? "equipmentNoticeDecision" : "wardNoticeDecision", notice}});
}

}

void tell_match_notices(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                        StatusOutcome& outcome) {
    LaneOpportunityState& lanes = state.lanes.opportunity;
    const bool in_match = conditions.in_game && !tick.game_key.empty(), is_english = conditions.locale == "en-US";
    if (!in_match) {
        clear_lane_return_state(lanes);
        state.notices.wards = {};
        state.notices.returns.clear();
        outcome.lane_return_timers = lane_return_timers(lanes, tick.game_key, tick.now_ms, false);
        return;
    }

    const Json battlefield = battlefield_view(state.sightings, tick.match, tick.game_time);
    const auto returns = returns_to_tell(state, tick, battlefield);
    outcome.lane_return_timers =
        lane_return_timers(lanes, tick.game_key, tick.now_ms, conditions.map_id == summoners_rift);
    auto news = tell_of_opponents(state.notices, tick, is_quiet(battlefield, tick.match));
    std::erase_if(news, [&](const Json& notice) { return is_told_by_reminder(notice, *state.reminders); });

    if (conditions.returns_are_spoken)
        for (const Json& decision : returns)
            outcome.notices.push_back(finished(NoticeCard::Kind::lane_return,
                                               Json::object({{"displayMode", "voice_only"},
                                                             {"trigger", "enemy_lane_return"},
                                                             {"laneReturnDecision", decision}}),
                                               tick, conditions));
    if (!conditions.opponents_are_told) return;
    for (const Json& notice : news) {
        Json card = card_of(notice, is_english);
        const bool is_bought = is_purchase(notice);
        if (is_bought) lineup_cues_observe_decisions(state.notices.lineup, card, tick.game_key, tick.now_ms);
        outcome.notices.push_back(finished(is_bought ? NoticeCard::Kind::equipment : NoticeCard::Kind::ward,
                                           std::move(card), tick, conditions));
    }
}

}
