#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Where everybody was last seen in this match, and which enemies are dead
struct SightingsMemory {};

void update_enemy_sightings(SightingsMemory& memory, std::string_view game_key, const Json& snapshot,
                            const Json& player, double game_time, const Json& visual_evidence, std::uint64_t now_ms);

// The enemy jungler's last sighting, {gameTime, side}, while it is at most 30 seconds old; else null.
Json fresh_battlefield_facts(const SightingsMemory& memory, std::string_view game_key, double game_time);

// Why a tick has or hasn't seen any enemy, in the order of the heartbeat's counters
enum class SightingSituation : std::uint8_t {
    suspended,
    stale,
    no_roster_match,
    dead,
    no_map,
    no_enemy_marker,
    rejected_marker,
    measured
};
SightingSituation count_enemy_sightings(const Json& snapshot, const Json& player, const Json& visual_evidence,
                                        std::uint64_t now_ms);

}
