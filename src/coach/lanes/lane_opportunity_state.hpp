#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "base/game/map_geometry.hpp"

// What the coach remembers of one match about opponents who are away from their lanes.
namespace tarnivel::coach {

// The game's clock as it was last read; between two readings it goes on.
struct SeenGameTime {
    double game_time = 0;
    std::uint64_t observed_at_ms = 0;
};

// One opponent's way back to the lane
struct ChampionReturn {
    std::optional<double> arrives_at;  // game time; none while nobody is on his way
    std::uint64_t expires_at_ms = 0;   // the same on the clock
    std::optional<double> last_respawn_seconds;
    double last_game_time = 0;  // of the latest sample
    std::uint64_t deaths = 0;   // tells one death from the next; 0 when unknown
    bool announced = false;
};

struct ReturnEvent {
    std::string champion;
    std::uint64_t deaths = 0;
    double arrives_at = 0;
    double game_time = 0;  // when it was raised
    std::uint64_t observed_at_ms = 0;
};

struct ReturnTracker {
    std::optional<SeenGameTime> clock;
    std::map<std::string, ChampionReturn, std::less<>> champions;
    std::vector<ReturnEvent> events;  // of the last seconds
    std::string lane;                 // empty until one is followed
    bool closed = false;              // the lane's outer turret has fallen: nobody returns to it
};

struct LaneOpportunityState {
    struct OwnPosition {
        MapPoint at;
        std::uint64_t observed_at_ms = 0;
    };

    std::string match_key;
    std::optional<SeenGameTime> clock;
    double last_game_time = 0;

    std::optional<OwnPosition> own_position;
    std::optional<double> fountain_start;  // game time at which the player was last seen dead
    bool respawn_pending = false;          // he was dead a tick ago

    ReturnTracker own_lane;
    std::array<ReturnTracker, 3> all_lanes;              // for a jungler: top, mid, bot
    std::map<std::string, Json, std::less<>> announced;  // returns that may still be spoken, by event key
    Json timers_display;                                 // the latest return timers; null when there are none
};

// Another match: nothing of the last one holds.
inline void begin_lane_match(LaneOpportunityState& state, std::string match_key) {
    state = {};
    state.match_key = std::move(match_key);
}

}
