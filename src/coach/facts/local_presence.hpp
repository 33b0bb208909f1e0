#pragma once
#include <cstdint>
#include <optional>
#include <set>
#include <span>
#include <string>
#include "base/game/live_match.hpp"
#include "coach/facts/champion_tracker/estimate.hpp"

// Which champions are close to the player. The game doesn't say where anybody stands, so what was seen on the minimap
// is matched with the roster. What is too old or ambiguous gives no answer.
namespace tarnivel::coach {

using ChampionKeys = std::set<std::string, std::less<>>;

struct LocalPresence {
    ChampionKeys near_allies, near_enemies;
    std::set<std::size_t> near_players;  // of both, by their places
    ChampionKeys present_allies;         // those that are near for sure
    MapPoint at;                         // the player
    double self_radius = 0;
    std::uint64_t observed_at_ms = 0;
    std::size_t ally_count = 0, enemy_count = 0;  // as many as may be near, at most five
    bool incomplete = false;                      // something on the minimap couldn't be used
};

// From the minimap alone, unless the player's position is known.
std::optional<LocalPresence> evaluate_local_presence(const LiveMatch& match, const Json& observation,
                                                     std::uint64_t now_ms, std::optional<MapPoint> position = {});

// With what the coach remembers of everybody's whereabouts. None for a dead player.
std::optional<LocalPresence> observed_alive_state(const LiveMatch& match, const Json& observation, std::uint64_t now_ms,
                                                  std::span<const TrackedChampionEstimate> tracks);

}
