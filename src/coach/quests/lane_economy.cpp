/*
 * Finds two achievements in creeps for lane tasks and returns each as evidence for one completion
 * method. One asks for a creep lead and priority in the lane while a dragon or the grubs are about
 * to appear. The other compares a deficit with that of the minute before, which it takes from the
 * track in the previous state; the track is read here, not written. Both give nothing unless the
 * task has the method and the creep difference is known.
 */
#include "coach/quests/lane_economy.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/great_monsters.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "base/game/match_fields.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/runtime_events.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

struct Objective {
    std::string_view label;
    double spawn_time = 0;
};

double next_dragon_spawn(const LiveMatch& match) {
    using great_monsters::dragon;
    double last_kill = 0;
    for (const LiveEvent& event : match.events)
        if (event.kind == LiveEvent::Kind::dragon_killed) last_kill = std::max(last_kill, event.time);
    // Without a kill last_kill is 0, and the first appearance is the answer. Otherwise the latest
    // kill counts: one at 400 gives 400 plus the return time. The second subtracted allows for a
    // kill stamped slightly before the constant.
    return last_kill >= dragon.appears - 1 ? last_kill + dragon.returns : dragon.appears;
}

// The early one that appears within a minute
std::optional<Objective> coming_objective(const LiveMatch& match, double game_time) {
    constexpr double lead = 60;
    std::optional<Objective> next;
    for (const Objective& each :
         {Objective{"小龙", next_dragon_spawn(match)}, Objective{"巢虫", great_monsters::grubs.appears}}) {
        const double wait = each.spawn_time - game_time;
        // For a spawn at 360, ticks from 300 to 360 pass, both ends included. A spawn after the
        // laning phase is left out however near it is.
        if (each.spawn_time > laning_ends || !(wait >= 0 && wait <= lead)) continue;
        // The sooner of two wins; at equal times the dragon stays, being first in the list.
        if (!next || each.spawn_time < next->spawn_time) next = each;
    }
    return next;
}

// The difference that today's is held against: that of the minute before
std::optional<std::int64_t> difference_before(const Json& track, std::int64_t marker) {
    constexpr std::int64_t minute = 60;
    const auto tracked = json_first_integer(track, {"markerSec", "marker_sec"});
    // An earlier tick may have moved the track to this minute already. Its difference would then
    // be held against itself, so the baseline stored with it is used. For marker 360, a track at
    // 360 gives its baseline, one at 300 its difference, and one at 240 nothing, as a minute is
    // missing between them.
    if (tracked == marker) return json_first_integer(track, {"baselineCsDiff", "baseline_cs_diff"});
    if (tracked && *tracked + minute == marker) return json_first_integer(track, {"csDiff", "cs_diff"});
    return {};
}

}

std::optional<MethodEvidence> lead_resource_window(const Json& task, const TaskTick& tick) {
    const std::string_view task_id = task_kind(task).id;
    const auto role = task_lane_role(task_id);
    if (!role) return {};
    const std::string method_id = ascii_lower(*role) + "_lead_resource_window";
    const Json& method = find_completion_method(task, method_id);
    const auto objective = coming_objective(tick.match, tick.game_time);
    if (!method.is_object() || !objective) return {};

    const auto lead = task_lane_cs_diff(task_id, tick.match);
    if (!lead || *lead < needed_creep_lead(method)) return {};

    const Json& lane = tick.lane_pressure["lanes"][role_lane_word(*role).value_or("")];
    const std::string_view state = json_first_string(lane, {"currentState", "current_state"}),
                           trend = json_first_string(lane, {"trend"});
    // Either sign is enough: the lane is being pushed now, or its trend is in our favour.
    if (state != "ally_pressing" && trend != "ally_priority") return {};

    // Cut to whole seconds, this is also the event's id: ticks that wait for the same spawn share
    // it, and a later dragon brings a new one.
    const auto spawn = static_cast<std::int64_t>(objective->spawn_time);
    Json evidence = Json::object({{"source", "ostrel_lane_pressure+liveclientdata"}, {"condition", method_id}});
    set_both(evidence, "objectiveLabel", "objective_label", objective->label);
    set_both(evidence, "objectiveSpawnSec", "objective_spawn_sec", spawn);
    set_both(evidence, "csLead", "cs_lead", *lead);
    set_both(evidence, "laneCurrentState", "lane_current_state", state);
    set_both(evidence, "laneTrend", "lane_trend", trend);
    Json event = build_runtime_event({.method_id = method_id,
                                      .type = "lead_resource_window",
                                      .game_time = tick.game_time,
                                      .id = spawn,
                                      .label = fmt::format("领先时在{}刷新前拿到线权", objective->label),
                                      .points = 3},
                                     std::move(evidence));
    event.set("confidence", "medium");
    set_both(event, "confidenceLabel", "confidence_label", "medium");
    return MethodEvidence{method_id, std::move(event)};
}

std::string cs_deficit_method(std::string_view task_id) {
    if (!one_of(task_id, {"top_not_behind", "mid_not_behind", "adc_not_behind"})) return {};
    // The cut relies on keys of three letters: mid_not_behind gives mid_cs_deficit_hold_minute. A
    // task with a longer key would need another way to find it.
    return fmt::format("{}_cs_deficit_hold_minute", task_id.substr(0, 3));
}

std::optional<MethodEvidence> track_cs_deficit(const Json& task, const TaskTick& tick) {
    const std::string_view task_id = task_kind(task).id;
    const std::string method_id = cs_deficit_method(task_id);
    const auto marker = cs_marker_minute(tick.game_time);
    if (!marker || !has_task_completion_method(task, method_id)) return {};

    const auto difference = task_lane_cs_diff(task_id, tick.match);
    const auto before =
        difference_before(cs_deficit_track(previous_task_record(tick.previous_state, task_id)), *marker);
    // A deficit that stays or shrinks counts: after -15, both -15 and -12 pass and -16 doesn't.
    // Being even or ahead is no deficit.
    if (!difference || *difference >= 0 || !before || *difference < *before) return {};

    const MatchRole role = match_role_named(*task_lane_role(task_id));
    // Both pointers are used unchecked, on the ground that a known difference means two known
    // players, so this has to stay below the test of difference.
    const Duel duel{*tick.match.me(), *tick.match.enemy_in(role), role};
    Json evidence = duel_evidence(duel, ascii_lower(match_role_label(role)) + "_creep_score_deficit_hold");
    set_both(evidence, "csDiff", "cs_diff", *difference);
    set_both(evidence, "baselineCsDiff", "baseline_cs_diff", *before);
    Json event = build_runtime_event({.method_id = method_id,
                                      .type = role == MatchRole::adc ? "duo_economy_sustain" : "solo_economy_sustain",
                                      .game_time = static_cast<double>(*marker),
                                      .id = *marker,
                                      .label = "落后时补刀差没有继续扩大"},
                                     std::move(evidence));
    return MethodEvidence{method_id, std::move(event)};
}

}
