#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What the match's plan says of the lanes: which one to play towards, and how much a gank there needs.
namespace tarnivel::coach {

struct JunglePlanLaneEntry {
    std::string lane;
    std::string action = "unknown";  // "go_gank", "hover_countergank", "reset_or_cycle", …
    std::string source = "unavailable";
    std::int64_t static_setup_score = 0, route_cost_score = 0, failure_cost_score = 0, enemy_jungle_risk_score = 0;
    double score_modifier = 0;  // points for a gank in this lane

    bool discourages_gank() const;
    bool favors_countergank() const { return action == "hover_countergank"; }
    // Scores from which on a gank is called, with the camera on the lane or by the minimap alone
    std::int64_t camera_go_threshold() const;
    std::int64_t map_go_threshold() const;
};

struct JunglePlanLaneBias {
    std::string best_default_lane, avoid_default_lane;  // empty when there is none
    std::map<std::string, JunglePlanLaneEntry, std::less<>> entries;
    bool available = false;
};

// One that says nothing where the plan has none
JunglePlanLaneEntry lane_plan_entry(const JunglePlanLaneBias& plan, std::string_view lane);

Json jungle_plan_lane_bias_json(const JunglePlanLaneBias& plan);  // "jungle_plan_lane_bias_v1"
// What such a record says of one lane; null when it doesn't know it
const Json& lane_in_plan_record(const Json& record, std::string_view lane);

// The first object in the document, at any depth, that is a quest plan; else none.
const Json* find_quest_plan(const Json& document);

}
