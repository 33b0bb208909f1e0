#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Where everybody was last seen in this match, and which enemies are dead
struct SightingsMemory {};

void update_enemy_sightings(SightingsMemory& memory, std::string_view game_key, const Json& snapshot,
                            const Json& player, double game_time, const Json& visual_evidence, std::uint64_t now_ms);

// Between ticks only the enemy jungler is looked for. True when he comes into sight.
bool enemy_sightings_update(SightingsMemory& memory, std::string_view game_key, const Json& snapshot,
                            const Json& player, const Json& visual_evidence, std::uint64_t now_ms);
bool note_jungler_seen(SightingsMemory& memory, std::uint64_t observed_at_ms, std::uint64_t fresh_for_ms);
// When a fresh reading of the minimap shows him; nothing when none does.
std::optional<std::uint64_t> fresh_minimap_sightings(SightingsMemory& memory, std::string_view game_key,
                                                     const Json& snapshot, const Json& player,
                                                     const Json& map_position_evidence, std::uint64_t now_ms);

// Whether what was read from the minimap belongs to this match and is fresh.
bool minimap_receipt_positions(const Json& evidence, std::string_view game_key, std::uint64_t now_ms);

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
