/*
 * Builds the lane bias in two steps: the candidate matrix sets the default lanes and one rated
 * entry per lane, then the quest plan's breakthrough tasks raise entries or create them. Both
 * steps write to the same entries, so their order matters. What they leave in action, costs and
 * modifier decides the gank thresholds later.
 */
#include "coach/jungle/lane_plan_reader.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"
#include "coach/context/lane_candidate_matrix.hpp"
#include "coach/context/task_lane.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view of_task = "quest_plan.active_lane_task";

std::string lane_of(const Json* named) {
    return std::string(named ? normalize_lane(text_of(*named)).value_or("") : "");
}

// The first key that holds a "lane" decides, even if its name can't be normalized and the result
// is empty.
std::string default_lane(const Json& matrix, Keys keys) {
    for (std::string_view key : keys)
        if (const Json* lane = matrix[key].find("lane")) return lane_of(lane);
    return {};
}

double points_for_action(std::string_view action) {
    return action == "go_gank"             ? 8
           : action == "hover_countergank" ? 4
           : action == "reset_or_cycle"    ? -2
           : action == "crossmap_trade"    ? -6
           : action == "skip_and_clear"    ? -10
                                           : 0;
}

// A go_gank (8) in the best default lane (3) with a setup of 70 (4) gives 15; a route cost of 65
// takes 5 off again. The plan's default lanes must be set before this is called.
double score_modifier(const JunglePlanLaneEntry& entry, const JunglePlanLaneBias& plan) {
    constexpr std::int64_t good_setup = 66, high_cost = 65;
    return points_for_action(entry.action) + (entry.lane == plan.best_default_lane ? 3 : 0) -
           (entry.lane == plan.avoid_default_lane ? 5 : 0) + (entry.static_setup_score >= good_setup ? 4 : 0) -
           (entry.route_cost_score >= high_cost ? 5 : 0) - (entry.failure_cost_score >= high_cost ? 5 : 0);
}

void add_candidates(JunglePlanLaneBias& plan, const Json& matrix) {
    plan.available = true;
    // Read before the candidates, whose modifiers compare their lane with these two.
    plan.best_default_lane = default_lane(matrix, {"best_default_lane", "bestDefaultLane"});
    plan.avoid_default_lane = default_lane(matrix, {"avoid_default_lane", "avoidDefaultLane"});
    for (const Json& candidate : matrix["candidates"].items()) {
        const auto score = [&](Keys names) { return json_first_integer(candidate, names).value_or(0); };
        JunglePlanLaneEntry entry{
            .lane = lane_of(first_member(candidate, {"lane", "targetLane", "target_lane"})),
            .action = ascii_lower(json_first_string(candidate, {"recommended_action", "recommendedAction", "action"})),
            .source = "coach_plan.lane_candidate_matrix",
            .static_setup_score = score({"static_setup_score", "staticSetupScore"}),
            .route_cost_score = score({"route_cost_score", "routeCostScore"}),
            .failure_cost_score = score({"failure_cost_score", "failureCostScore"}),
            .enemy_jungle_risk_score = score({"enemy_jungle_risk_score", "enemyJungleRiskScore"})};
        // An empty lane would equal an absent default lane and be scored as if it were that one.
        if (entry.lane.empty()) continue;
        entry.score_modifier = score_modifier(entry, plan);
        // When a lane is listed twice, the later candidate replaces the earlier.
        plan.entries.insert_or_assign(entry.lane, std::move(entry));
    }
}

// A task that asks for a breakthrough in a lane makes it a target.
void add_task(JunglePlanLaneBias& plan, std::string_view lane, std::size_t place) {
    constexpr std::int64_t least_setup = 70, most_cost = 52;
    plan.available = true;
    auto [found, is_new] = plan.entries.try_emplace(
        std::string(lane), JunglePlanLaneEntry{.lane = std::string(lane), .source = std::string(of_task)});
    JunglePlanLaneEntry& entry = found->second;
    // A countergank stays one. Either action, with both costs held to 52 below, means that the
    // entry no longer discourages a gank.
    if (!entry.favors_countergank()) entry.action = "go_gank";
    entry.static_setup_score = std::max(entry.static_setup_score, least_setup);
    entry.route_cost_score = std::min(entry.route_cost_score, most_cost);
    entry.failure_cost_score = std::min(entry.failure_cost_score, most_cost);
    // Added to the modifier of the old action, which isn't worked out anew: a lane rated -10 for
    // skip_and_clear becomes a go_gank with -3. A lane new to the plan gets 7 from the first task,
    // which puts its camera threshold at 55.
    entry.score_modifier += place == 0 ? 7 : 5;
    entry.source += fmt::format("+{}#{}", of_task, place);
}

void add_tasks(JunglePlanLaneBias& plan, const Json& quest_plan) {
    // Tasks are taken from the first phase group alone.
    const Json& phase = first_present_key(quest_plan, {"phaseGroups", "phase_groups"})[0];
    const Json& tasks = first_present_key(quest_plan, {"tasksById", "tasks_by_id"});
    std::size_t place = 0;
    for (const Json& active : first_present_key(phase, {"activeTaskIds", "active_task_ids"}).items()) {
        const std::string_view id = text_of(active);
        const Json& task = tasks[id];
        auto lane = task_target_lane(task);
        // The id can still name the lane when the task's own fields don't.
        if (!lane) lane = lane_of_task_key(id);
        const bool is_breakthrough =
            id.contains("breakthrough") || json_first_string(task, {"taskType", "task_type"}) == "lane_breakthrough";
        if (lane && is_breakthrough) add_task(plan, *lane, place);
        // Counts every active task, also those passed over, so the 7 points go to a breakthrough
        // that is first in the whole list.
        ++place;
    }
}

}

JunglePlanLaneBias build_jungle_plan_lane_bias(const Json& coach_plan, const Json& quest_plan) {
    JunglePlanLaneBias plan;
    // Each search tries the coach's plan first and the quest plan after it, so the matrix and the
    // tasks may come from different documents.
    const auto found_by = [&](const Json* (*find)(const Json&)) {
        const Json* found = find(coach_plan);
        return found ? found : find(quest_plan);
    };
    // The matrix goes first: add_candidates replaces whole entries and would wipe out what the
    // tasks had added.
    if (const Json* matrix = found_by(lane_candidate_matrix)) add_candidates(plan, *matrix);
    if (const Json* tasks = found_by(find_quest_plan)) add_tasks(plan, *tasks);
    return plan;
}

}
