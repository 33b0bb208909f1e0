#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>
#include "base/game/live_match.hpp"

// The game doesn't tell when a turret loses a plate. The minimap shows how many are left, and a turret that falls has
// lost them all.
namespace tarnivel::coach {

// What was read of one turret. Times are Unix milliseconds, except for those of the game in seconds.
struct TowerPlateTrack {
    std::optional<std::int64_t> committed_remaining;  // read often enough to be sure
    double committed_at = 0, interval_start = 0;      // in the game: at first, and last

    std::int64_t candidate_remaining = 0;
    std::uint64_t first_seen_ms = 0, last_seen_ms = 0;
    std::uint32_t stable_frames = 0;  // in which the candidate was read, one after the other

    bool closed = false;  // the turret has fallen
};

struct TurretPlateTracker {
    std::string game_key;
    double last_game_time = 0;
    std::string last_sample_id;
    std::string source_signature;            // who reads the minimap, and where it lies on the screen
    std::vector<Json> pending_plate_events;  // all of this match
    std::map<std::string, TowerPlateTrack, std::less<>> tracks;  // by the towers' keys
};

// Takes in what has fallen since; nothing outside the usual mode. The evidence is null when the screen can't be used.
void track_turret_plates(TurretPlateTracker& tracker, const LiveMatch& match, const Json& evidence,
                         std::string_view game_key, std::uint64_t now_ms);

}
