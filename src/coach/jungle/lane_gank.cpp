/*
 * Judges how promising a gank on a lane is and whether the lane can back an objective, from
 * evidence that the caller has gathered. Results depend on the arguments alone; nothing is kept
 * between calls. Both permission scores share a part for the champions and one for the teammates'
 * condition: the map-only score adds these to a fixed base, the camera score to the minions and
 * the enemy's health. For a window still pending, pending_window_camera_go combines
 * gank_window_pending_ready with the lane's entry in the plan. In the end lane_gank_evidence_json
 * publishes the evidence together with verdicts and scores.
 */
#include "coach/jungle/lane_gank.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"

namespace tarnivel::coach {

namespace {

constexpr double health_that_escapes = 0.58;  // who has a way out survives with it

bool is_pressing(const LaneGankEvidence& lane) {
    return lane.ally_pressing_by_map || lane.ally_pressing_by_camera_minions;
}

// The map's word is enough by itself. The camera's count serves only if there is one and it
// belongs to this lane; a difference of zero is even.
bool is_even_or_better(const LaneGankEvidence& lane) {
    return lane.ally_even_or_better_by_map ||
           (lane.setup.minion_delta >= 0 && lane.minions_are_counted() && lane.camera_lane_matches);
}

// Unclamped, so it may be negative or large; the callers clamp the sum they build with it.
double champions_score(const JungleLaneSetup& setup) {
    return setup.setup_score + setup.vulnerability_score - setup.escape_penalty;
}

// Without a count the score lies a little below that of an even lane, 45 against 50.
double minion_score(const LaneGankEvidence& lane) {
    constexpr double uncounted = 45;
    if (!lane.minions_are_counted()) return uncounted;
    const double delta = lane.setup.minion_delta;
    // The lower limits are exclusive: a difference of -1 gives 47, -2 already 37, and -5 gives 27.
    return delta >= 2 ? 57 : delta >= 0 ? 50 : delta > -2 ? 47 : delta > -5 ? 37 : 27;
}

double enemy_health_score(const LaneGankEvidence& lane) {
    if (!lane.enemy_health_min) return 0;
    constexpr double half_dead = 0.45, nearly_full = 0.82;
    const double health = *lane.enemy_health_min;
    if (health <= half_dead) return 18;
    if (health <= health_that_escapes) return 8;
    // Comes after the two bonuses on purpose of order: a strong setup still gains from a weakened
    // enemy and is only spared the deductions for a healthy one.
    if (lane.setup.strong_setup) return 0;
    return health >= nearly_full ? -18 : health >= worn_down ? -10 : 0;
}

// Unknown is published as null, so that it can't be taken for an empty bar.
Json ratio_json(std::optional<double> ratio) { return ratio ? Json(to_thousandths(*ratio)) : Json(); }

}

// Unknown health or resource doesn't block; a value has to be known and too low. Without enemies
// who can contest nothing blocks, not even an absent teammate.
bool objective_risk_blocked(const LaneGankEvidence& lane) {
    const AllyLaneUnits& allies = lane.teammates;
    return lane.enemy_can_contest() && (lane.teammate_is_away() || (allies.health && !allies.health_ready()) ||
                                        (allies.resource && !allies.resource_ready()));
}

// Not knowing whether the enemies live is a refusal, as is a teammate who is away. After that the
// demands depend on whether the enemies can contest: if so, both bars must be ready and the lane
// must be pressing.
bool objective_support_ready(const LaneGankEvidence& lane) {
    const AllyLaneUnits& allies = lane.teammates;
    if (!lane.enemy_alive_known || lane.teammate_is_away()) return false;
    if (!allies.health_ready() || !allies.resource_ready()) {
        // With no enemy to contest, a missing value is forgiven, but health known to be low is
        // not.
        if (lane.enemy_can_contest() || (allies.health && !allies.health_ready())) return false;
        // A known resource decides here. An unknown one falls through to the last line, which then
        // holds because nobody can contest.
        if (allies.resource) return allies.resource_ready();
    }
    return !lane.enemy_can_contest() || is_pressing(lane);
}

// Whatever passes objective_support_ready passes here too. Beyond that, an even lane is enough
// where the other asks for pressure, and an unknown resource is let through, though health must
// still be ready.
bool objective_even_or_better_verified(const LaneGankEvidence& lane) {
    const AllyLaneUnits& allies = lane.teammates;
    if (objective_support_ready(lane)) return true;
    return lane.enemy_alive_known && !objective_risk_blocked(lane) && !lane.teammate_is_away() &&
           allies.health_ready() && (!allies.resource || allies.resource_ready()) && is_even_or_better(lane);
}

// Clamping comes before rounding, so an extreme sum is cut to the range before it is made an
// integer.
std::int64_t clamp_round_score(double score) { return rounded_i64(std::clamp(score, 0.0, 100.0)); }

// An absent teammate costs a flat 40 and the bars are no longer looked at. Otherwise the two parts
// add up to something between -42 and 8, and an unknown bar adds nothing. Health 0.30 and resource
// 0.50 make -8 + 3 = -5.
double health_risk_adjustment(const LaneGankEvidence& lane) {
    if (lane.teammate_is_away()) return -40;
    double adjustment = 0;
    if (const auto health = lane.teammates.health)
        adjustment += *health <= 0.22 ? -26 : *health <= 0.35 ? -8 : *health >= 0.62 ? 5 : 0;
    if (const auto resource = lane.teammates.resource)
        adjustment += *resource <= 0.12 ? -16 : *resource < 0.3 ? -6 : *resource >= 0.45 ? 3 : 0;
    return adjustment;
}

// With 28 from the champions and -5 from the teammates this gives 42 + 28 - 5 = 65.
std::int64_t map_only_gank_permission_score(const LaneGankEvidence& lane) {
    constexpr double usual = 42;
    return clamp_round_score(usual + champions_score(lane.setup) + health_risk_adjustment(lane));
}

// The same lane with even counted minions and an enemy at 0.40 health gives 50 - 5 + 18 + 28 = 91.
std::int64_t camera_gank_permission_score(const LaneGankEvidence& lane) {
    return clamp_round_score(minion_score(lane) + health_risk_adjustment(lane) + enemy_health_score(lane) +
                             champions_score(lane.setup));
}

bool lane_control_signal_known(const LaneGankEvidence& lane) {
    // The map's progress only has to be present; a progress of zero is a known signal too.
    return (lane.minions_are_counted() && lane.camera_lane_matches) || lane.ally_map_progress;
}

// Unknown enemy health doesn't block, and neither does an escape when the setup is strong.
bool enemy_escape_blocks_gank(const LaneGankEvidence& lane) {
    return lane.enemy_health_min && *lane.enemy_health_min >= health_that_escapes && lane.setup.escape_penalty > 0 &&
           !lane.setup.strong_setup;
}

bool gank_window_pending_ready(const LaneWindowRecord& window, const LaneGankEvidence& lane,
                               const JunglePlanLaneEntry& plan) {
    constexpr std::uint64_t long_ms = 9000;
    constexpr double high_window = 40;
    constexpr std::int64_t high_permission = 58;
    if (lane.teammate_is_away()) return false;
    // Unless the plan speaks against a gank, the window needs no further proof. A plan that favors
    // a countergank lifts its own discouragement.
    if (!plan.discourages_gank() || plan.favors_countergank()) return true;
    // Against the plan, the window must have lasted 9 seconds and the setup be strong, and one of
    // the two scores must be high as well.
    return window.age_ms >= long_ms && lane.setup.strong_setup &&
           (window.score >= high_window || map_only_gank_permission_score(lane) >= high_permission);
}

bool pending_window_camera_go(const LaneWindowRecord& window, const LaneGankEvidence& lane,
                              const JunglePlanLaneBias& plan) {
    constexpr double usual = 45;
    const JunglePlanLaneEntry entry = lane_plan_entry(plan, window.lane);
    if (lane.enemies_are_dead() || !gank_window_pending_ready(window, lane, entry)) return false;
    const std::int64_t base = clamp_round_score(usual + champions_score(lane.setup) + health_risk_adjustment(lane));
    // The base is already clamped and rounded when the plan's modifier is added, so what went over
    // 100 is lost: a sum of 108 with a modifier of -10 ends at 90, not 98.
    return clamp_round_score(static_cast<double>(base) + entry.score_modifier) >= entry.camera_go_threshold();
}

Json lane_setup_json(const JungleLaneSetup& setup) {
    return in_both_spellings({{"allyLaneHeroes", setup.ally_lane_heroes},
                              {"enemyLaneHeroes", setup.enemy_lane_heroes},
                              {"dataSource", setup.data_source.empty() ? "fallback" : setup.data_source},
                              {"setupScore", rounded_i64(setup.setup_score)},
                              {"vulnerabilityScore", rounded_i64(setup.vulnerability_score)},
                              {"escapePenalty", rounded_i64(setup.escape_penalty)},
                              {"strongSetup", setup.strong_setup},
                              {"supportReasons", setup.support_reasons},
                              {"cautionReasons", setup.caution_reasons},
                              {"source", "rust_local_jungle_lane_setup_v1"}});
}

// Flags ending in "Known" have to be read with their values: "teammateDead" is false both for a
// living teammate and for one of whom nothing is known.
Json lane_gank_evidence_json(const LaneGankEvidence& lane) {
    const JungleLaneSetup& setup = lane.setup;
    const AllyLaneUnits& allies = lane.teammates;
    // The same condition as in is_even_or_better and lane_control_signal_known; the three should
    // change together.
    const bool counted_by_camera = lane.minions_are_counted() && lane.camera_lane_matches;
    Json record = Json::object({{"allyMinions", rounded_i64(setup.ally_minions)},
                                {"enemyMinions", rounded_i64(setup.enemy_minions)},
                                {"minionDelta", rounded_i64(setup.minion_delta)},
                                {"confidence", to_hundredths(setup.count_confidence)},
                                {"hasCountSignal", lane.minions_are_counted()},
                                {"allyMapSignalKnown", lane.ally_map_progress.has_value()},
                                {"allyPressingByMap", lane.ally_pressing_by_map},
                                {"allyEvenOrBetterByMap", lane.ally_even_or_better_by_map},
                                {"allyMapProgress", ratio_json(lane.ally_map_progress)},
                                {"cameraLaneMatches", lane.camera_lane_matches},
                                {"cameraMinionCountVerified", counted_by_camera},
                                {"allyPressingByCameraMinions", lane.ally_pressing_by_camera_minions},
                                {"laneControlSignalKnown", lane_control_signal_known(lane)},
                                {"teammateDeadKnown", allies.any_dead.has_value()},
                                {"teammateDead", allies.any_dead.value_or(false)},
                                {"teammateHomeKnown", lane.teammates_seen.located},
                                {"teammateHome", lane.teammates_seen.at_home},
                                {"teammateHealthKnown", allies.health.has_value()},
                                {"teammateHealthReady", allies.health_ready()},
                                {"teammateHealthMin", ratio_json(allies.health)},
                                {"teammateResourceKnown", allies.resource.has_value()},
                                {"teammateResourceReady", allies.resource_ready()},
                                {"teammateResourceMin", ratio_json(allies.resource)},
                                {"enemyAliveKnown", lane.enemy_alive_known},
                                {"enemyCanContest", lane.enemy_can_contest()},
                                {"enemyAliveCount", lane.enemy_alive_count},
                                {"enemyDeadCount", lane.enemy_dead_count},
                                {"enemyHealthKnown", lane.enemy_health_min.has_value()},
                                {"enemyHealthGankable", lane.enemy_health_is_low()},
                                {"enemyHealthMin", ratio_json(lane.enemy_health_min)},
                                {"enemyHealthUpperBound", ratio_json(lane.enemy_health_min)},
                                {"enemyHealthBindingPolicy", "verified_camera_enemy_cohort_upper_bound"},
                                {"objectiveSupportReady", objective_support_ready(lane)},
                                {"objectiveEvenOrBetterVerified", objective_even_or_better_verified(lane)},
                                {"objectiveRiskBlocked", objective_risk_blocked(lane)}});
    // From here on members are set in both spellings, while those above have just the one.
    set_both(record, "laneSetup", "lane_setup", lane_setup_json(setup));
    set_both(record, "cameraGankPermissionScore", "camera_gank_permission_score", camera_gank_permission_score(lane));
    set_both(record, "mapOnlyGankPermissionScore", "map_only_gank_permission_score",
             map_only_gank_permission_score(lane));
    set_both(record, "enemyEscapeBlocksGank", "enemy_escape_blocks_gank", enemy_escape_blocks_gank(lane));
    return record;
}

// Any name other than "top" and "bot" gets the middle lane. The reference points into the given
// lanes and lasts no longer than they do.
const LaneGankEvidence& lane_evidence_for(const LaneGanks& lanes, std::string_view lane) {
    return lane == "top" ? lanes.top : lane == "bot" ? lanes.bot : lanes.mid;
}

}
