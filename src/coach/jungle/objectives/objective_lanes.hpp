#pragma once
#include <string>
#include <vector>
#include "coach/jungle/lane_gank.hpp"

// Whether the lanes next to a great monster can back the jungler there. What the camera saw of a lane counts for some
// seconds after it has moved on.
namespace tarnivel::coach {

struct SeenLane {
    std::string_view lane;
    std::string_view status;  // "supported", "neutral", "blocked" or "seen_unknown"
    std::uint64_t seen_at_ms = 0;
};
struct ObjectiveLaneMemory {
    std::string objective_key;  // empty while there is no monster
    std::vector<SeenLane> seen;
};
// The key may be empty, as may the camera's lane.
void update_objective_lanes(ObjectiveLaneMemory& memory, std::string_view objective_key, std::string_view camera_lane,
                            const LaneGanks& lanes, std::uint64_t observed_at_ms);

struct ObjectiveLaneCoverage {
    std::vector<std::string_view> relevant;
    std::vector<std::string_view> supported, neutral, blocked, unknown;  // each of them is in one
    std::vector<std::string_view> verified, remaining;                   // seen by the camera for this monster, or not
    std::vector<std::string> verified_states;                            // "bot:supported"
    std::size_t known_count = 0;                                         // of which there is any evidence
    bool tracks_camera = false;
};
ObjectiveLaneCoverage classify_objective_lanes(std::string_view objective_key, const ObjectiveLaneMemory& memory,
                                               const LaneGanks& lanes, std::uint64_t now_ms);
Json objective_lane_coverage_json(const ObjectiveLaneCoverage& coverage);

}
