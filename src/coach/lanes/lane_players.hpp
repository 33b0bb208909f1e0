#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/roles.hpp"

// Who plays which lane in this match, and what the game tells of the opponents' deaths.
namespace tarnivel::coach {

inline constexpr double laning_ends = 840;  // game time

struct LanePlayer {
    MatchRole role = MatchRole::unknown;
    const Json* player = nullptr;
    bool is_ally = false;
    bool is_drafted = false;  // only the draft says so: they may have swapped since
};
// All whose lane is known, by the maps of the coach's context
std::vector<LanePlayer> assigned_players(const Json& snapshot, std::string_view own_team, const Json& context);

// None when it isn't known, or two are said to play it.
const Json* only_player(const std::vector<LanePlayer>& players, OfTeam team, MatchRole role);
// The one opponent of the player's lane, or the two at the bottom. Empty unless each of them is known for sure.
std::vector<const Json*> enemy_laners_for_role(MatchRole role, const std::vector<LanePlayer>& players);

struct LaneRespawnFacts {
    std::string champion;  // as the game writes it
    std::int64_t level = 0;
    bool is_dead = false, has_teleport = false;
    std::optional<double> respawn_seconds;  // only of the dead
    std::optional<std::uint64_t> deaths;
};
LaneRespawnFacts respawn_facts_from_player(const Json& player);
// For decisions that rest on every one of the facts: none when the game doesn't tell them as it should.
std::optional<LaneRespawnFacts> strict_respawn_facts_from_player(const Json& player);

bool has_teleport(const Json& player);  // by the names that the game itself gives to spells

// Whether an outer turret of the lane has fallen, on either side
bool outer_turret_destroyed(const Json& snapshot, std::string_view lane);

}
