#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// On which side of the map the enemy jungler probably is, by what others report of him and by what he gains meanwhile.
// Never closer: where he hides isn't known. A side is "upper", "lower" or "mid".
namespace tarnivel::coach {

struct JunglerSighting {
    Json record;            // as it is published
    std::string_view side;  // "unknown" when only the place or the creeps are known
    double game_time = 0;
    std::optional<std::int64_t> creep_score;
};

// One of his camps was found in a state that tells where he has been.
struct RouteRecalibration {
    Json record;
    std::string_view side;  // empty when it says nothing of that
    double game_time = 0;
};

struct EnemyJungleTrackingState {
    std::string enemy_champion;
    std::string_view opening_side_hint;  // where he began
    std::vector<JunglerSighting> sightings;
    std::vector<Json> transitions;  // what he gained from one sighting to the next
    std::vector<RouteRecalibration> recalibrations;
    std::uint64_t sighting_count = 0, transition_count = 0;  // of the whole match
    std::string last_sighting_key, last_recalibration_key;   // so that nothing counts twice
};

// A tick as the tracker sees it
struct JunglerTrackingMoment {
    double game_time = 0;
    std::uint64_t now_ms = 0;
    std::string_view own_team;
    const Json& champions;     // "live_champion_state_v1"
    const Json& live_context;  // what others have told of the match lately
};
// "enemy_jungle_tracking_state_v1"
Json update_enemy_jungle_tracking(EnemyJungleTrackingState& state, const JunglerTrackingMoment& moment);

// How a lane stands to the side on which he is expected, by the tracking in the document: "same_side", "mid_adjacent"
// or "opposite_side"; empty when that isn't known well enough.
std::string_view enemy_jungler_lane_relation(const Json& document, std::string_view lane);

}
