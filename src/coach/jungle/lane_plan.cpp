/*
 * Turns what the plan says of a lane into the scores that a gank there must reach, and writes the
 * plan out as a record or looks lanes and quest plans up in one. Both thresholds come from one
 * formula with different limits, so a change to it moves the camera's and the minimap's together.
 * Lookups in JSON give references or pointers into the caller's document, which has to stay alive
 * as long as they are used.
 */
#include "coach/jungle/lane_plan.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

// Exceeding it is what counts: a cost of 64 is still accepted, 65 discourages the gank.
constexpr std::int64_t highest_cost = 64;

// A modifier of 11 counts as 8, so the camera's threshold is 62 - 8 = 54, while the map's is
// lifted from 54 to its least, 58. A discouraged lane without bonus needs 70 by camera and 72 by
// map.
std::int64_t go_threshold(const JunglePlanLaneEntry& entry, double discouraged, double least, double most) {
    // A hurt enemy (8) in an even lane (50) isn't enough; with a friend in good health there (5) he is.
    constexpr double usual = 62, highest_bonus = 8;
    // A negative modifier doesn't raise the threshold; a lane gets harder through discourages_gank
    // alone.
    const double bonus = entry.score_modifier > 0 ? std::min(entry.score_modifier, highest_bonus) : 0;
    return rounded_i64(std::clamp(usual - bonus + (entry.discourages_gank() ? discouraged : 0), least, most));
}

Json lane_entry_json(const JunglePlanLaneEntry& entry) {
    return in_both_spellings({{"lane", entry.lane},
                              {"action", entry.action},
                              {"recommendedAction", entry.action},
                              {"staticSetupScore", entry.static_setup_score},
                              {"routeCostScore", entry.route_cost_score},
                              {"failureCostScore", entry.failure_cost_score},
                              {"enemyJungleRiskScore", entry.enemy_jungle_risk_score},
                              {"scoreModifier", to_tenths(entry.score_modifier)},
                              {"cameraGoThreshold", entry.camera_go_threshold()},
                              {"mapGoThreshold", entry.map_go_threshold()},
                              {"discouragesGank", entry.discourages_gank()},
                              {"favorsCountergank", entry.favors_countergank()},
                              {"source", entry.source}});
}

}

bool JunglePlanLaneEntry::discourages_gank() const {
    return one_of(action, {"skip_and_clear", "crossmap_trade", "reset_or_cycle"}) || route_cost_score > highest_cost ||
           failure_cost_score > highest_cost;
}

std::int64_t JunglePlanLaneEntry::camera_go_threshold() const { return go_threshold(*this, 8, 54, 76); }
std::int64_t JunglePlanLaneEntry::map_go_threshold() const { return go_threshold(*this, 10, 58, 78); }

// A lane that the plan doesn't know gets neutral values, so both its thresholds are 62.
JunglePlanLaneEntry lane_plan_entry(const JunglePlanLaneBias& plan, std::string_view lane) {
    const auto found = plan.entries.find(lane);
    return found == plan.entries.end() ? JunglePlanLaneEntry{.lane = std::string(lane)} : found->second;
}

Json jungle_plan_lane_bias_json(const JunglePlanLaneBias& plan) {
    Json lanes = Json::array();
    for (const char* lane : {"top", "mid", "bot"}) lanes.push(lane_entry_json(lane_plan_entry(plan, lane)));
    return in_both_spellings({{"available", plan.available},
                              {"schemaVersion", "jungle_plan_lane_bias_v1"},
                              {"bestDefaultLane", plan.best_default_lane},
                              {"avoidDefaultLane", plan.avoid_default_lane},
                              {"lanes", std::move(lanes)}});
}

const Json& lane_in_plan_record(const Json& record, std::string_view lane) {
    // Static, because a reference to it is handed out and must outlive the call.
    static const Json none;
    const auto lanes = record["lanes"].items();
    const auto found = std::ranges::find_if(lanes, [&](const Json& each) { return each["lane"].as_text() == lane; });
    return found == lanes.end() ? none : *found;
}

// Looks at the object itself before its children, so an outer plan wins over one nested in it. The
// pointer leads into the document.
const Json* find_quest_plan(const Json& document) {
    const Json* schema = first_member(document, {"schemaVersion", "schema_version"});
    if (schema && schema->as_text() == "quest_plan_v1") return &document;
    for (const auto& [key, value] : document.members())
        if (const Json* found = find_quest_plan(value)) return found;
    for (const Json& item : document.items())
        if (const Json* found = find_quest_plan(item)) return found;
    return nullptr;
}

}
