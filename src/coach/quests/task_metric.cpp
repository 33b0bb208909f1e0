/*
 * Picks the words shown for a task and keeps the two pieces of lane memory behind them. The base
 * metric comes first; the final one then replaces it with the scenario's words or extends it with
 * a lane plan label. Whether the scenario is demoted has to be settled before the final metric is
 * asked for. Demotion and the creep track both read the task's record of the tick before, so their
 * results must be stored in the new record to have an effect on the next tick.
 */
#include "coach/quests/task_metric.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/lane_duels.hpp"
#include "coach/quests/lane_economy.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

std::optional<std::int64_t> unlock_level(const Json& scenario) {
    return json_first_integer(scenario, {"unlockLevel", "unlock_level"});
}

// In a few words, what the plan for the lane is. One of the two is empty where the other decides.
struct LanePlan {
    std::string_view plan, posture, label;
};
// The order matters, as the first fitting row wins. A task with the plan "push_and_roam" and the
// posture "ranged_pressure_lane" gets the label of the posture, whose row stands earlier.
constexpr LanePlan lane_plans[] = {
    {"poke_pressure", "", "压线消耗转塔皮"},    {"conditional_level2_peel", "", "反手控草压位置"},
    {"win_lane_all_in", "", "压血转下路突破"},  {"", "ranged_pressure_lane", "压线消耗转塔皮"},
    {"anti_engage_peel", "", "化解先手后反压"}, {"", "counterengage_pressure", "化解先手后反压"},
    {"survive_scale", "", "保血量接线"},        {"", "scaling_protect_lane", "保血量接线"},
    {"push_and_roam", "", "线稳再短游"},        {"", "pressure_with_anti_engage_boundary", "压血但防强开"},
    {"", "safe_lane_to_roam", "线稳再短游"},    {"", "short_burst_trade_lane", "短爆发换血"},
};

std::string_view lane_plan_label(const Json& task) {
    const std::string_view plan = json_first_string(task, {"lanePlan", "lane_plan"}),
                           posture = json_first_string(task, {"supportLanePosture", "support_lane_posture"});
    const auto* found = std::ranges::find_if(lane_plans, [&](const LanePlan& each) {
        // A row is compared by its plan if it has one, else by its posture. Since each row fills
        // one of the two, a task with neither matches nothing.
        return each.plan.empty() ? each.posture == posture : each.plan == plan;
    });
    return found == std::end(lane_plans) ? std::string_view() : found->label;
}

std::string_view demoted_metric(const Json& scenario) {
    return json_first_string(scenario, {"demotedMetric", "demoted_metric"});
}

// A demoted scenario uses its demoted words whatever else it holds. Without an unlock level the
// current metric is enough; with one, a summary is preferred to joining the texts for before and
// after the unlock.
std::string scenario_metric(const Json& scenario, bool is_demoted) {
    if (is_demoted) return std::string(demoted_metric(scenario));
    if (!unlock_level(scenario)) return std::string(json_first_string(scenario, {"currentMetric", "current_metric"}));
    if (auto summary = json_first_string(scenario, {"summary"}); !summary.empty()) return std::string(summary);
    const std::string_view before = json_first_string(scenario, {"preUnlockMetric", "pre_unlock_metric"}),
                           after = json_first_string(scenario, {"postUnlockMetric", "post_unlock_metric"});
    // Equal texts are not said twice. If both are empty the result is empty, and final_task_metric
    // goes on with the base metric.
    if (before == after || after.empty()) return std::string(before);
    return before.empty() ? std::string(after) : fmt::format("{}，{}", before, after);
}

// An unknown level counts as not reached.
bool has_level(const LivePlayer& player, std::int64_t level) {
    return player.level && static_cast<std::int64_t>(*player.level) >= level;
}

// The scenario begins with a level: the player's, or that of both who share the bottom lane.
bool is_unlocked(const Json& scenario, const TaskTick& tick) {
    const std::string_view mode = json_first_string(scenario, {"mode"});
    const auto level = unlock_level(scenario);
    // Without a level to wait for, only the mode "pressure_now" counts as begun.
    if (!level) return mode == "pressure_now";
    if (mode.starts_with("level2_")) {
        // Both allies need the level here. If the bottom lane's players can't be found, the
        // player's own level decides, as for the other modes.
        if (const auto players = find_bot_lane_players(tick))
            return has_level(players->ally_carry, *level) && has_level(players->ally_support, *level);
    }
    return tick.match.me() && has_level(*tick.match.me(), *level);
}

}

std::string base_task_metric(const Json& task, std::string_view status, bool is_pending) {
    if (status == "observing") return "观察中";
    // Just these two tasks announce their start; other pending tasks show the plan's metric
    // already.
    if (is_pending && one_of(task_kind(task).id, {"jungle_not_behind", "no_low_quality_death"})) return "待3分钟开始";
    return std::string(json_first_string(task, {"representativeMetric", "representative_metric"}));
}

std::string final_task_metric(const Json& task, std::string_view base_metric, std::string_view status,
                              bool is_demoted) {
    if (status == "observing") return std::string(base_metric);
    if (const Json& scenario = task_lane_scenario(task); scenario.is_object())
        if (std::string metric = scenario_metric(scenario, is_demoted); !metric.empty() && metric != base_metric)
            return metric;

    const TaskKind kind = task_kind(task);
    const bool is_early_lane = kind.id == "lane_phase_early" || kind.type == "lane_phase_early";
    const std::string_view label = is_early_lane ? lane_plan_label(task) : std::string_view();
    // A label that the metric already contains is not appended again.
    if (label.empty() || base_metric.contains(label)) return std::string(base_metric);
    return fmt::format("{}，{}", base_metric, label);
}

// Has a dead band: at -6 creeps the scenario is demoted, at -3 it stays so, and at 0 it is
// restored. A lane that slips from 0 to -3 is not demoted, as its last state was not. An unknown
// difference counts as not demoted.
bool is_lane_scenario_demoted(const Json& task, const TaskTick& tick) {
    constexpr double first_check = 180;
    constexpr std::int64_t lost_below = -5;
    const Json& scenario = task_lane_scenario(task);
    if (!(tick.game_time >= first_check) || demoted_metric(scenario).empty() || !is_unlocked(scenario, tick))
        return false;

    const std::string_view task_id = task_kind(task).id;
    const auto difference = task_lane_cs_diff(task_id, tick.match);
    if (!difference || *difference >= 0) return false;
    if (*difference < lost_below) return true;
    // In between, it stays what it was: else the words would change with every minion.
    return task_lane_scenario_demoted(previous_task_record(tick.previous_state, task_id)).as_bool().value_or(false);
}

// Takes one sample for each marker minute. If the record holds 180 with a difference of -4, and
// the first tick past 240 finds -7, the new track has -7 with -4 as its baseline. A tick on which
// the difference is unknown gives null, so the following sample has no baseline.
Json next_cs_deficit_track(const Json& task, const TaskTick& tick) {
    constexpr std::int64_t minute = 60;
    const std::string_view task_id = task_kind(task).id;
    const auto marker = cs_marker_minute(tick.game_time);
    if (!marker || !has_task_completion_method(task, cs_deficit_method(task_id))) return {};
    const auto difference = task_lane_cs_diff(task_id, tick.match);
    if (!difference) return {};

    const Json& before = cs_deficit_track(previous_task_record(tick.previous_state, task_id));
    // -1 can't meet a real marker, which is at least 180, nor the one a minute before it.
    const std::int64_t before_marker = json_first_integer(before, {"markerSec", "marker_sec"}).value_or(-1);
    // Later ticks of the same minute keep the first sample. Past 840 the marker stands still, and
    // so does the track.
    if (before_marker == *marker) return before;

    Json track = Json::object();
    set_both(track, "markerSec", "marker_sec", *marker);
    set_both(track, "csDiff", "cs_diff", *difference);
    const auto baseline = json_first_integer(before, {"csDiff", "cs_diff"});
    // The baseline must be exactly one minute old; after a skipped minute it is left out rather
    // than compared over a longer span.
    if (baseline && before_marker + minute == *marker) set_both(track, "baselineCsDiff", "baseline_cs_diff", *baseline);
    return track;
}

}
