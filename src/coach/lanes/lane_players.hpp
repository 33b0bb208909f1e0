#pragma once
#include <optional>
#include <string_view>
#include <vector>
#include "base/game/laning.hpp"
#include "base/game/live_match.hpp"

// Who stands against the player in his lane, and what the game tells of them
namespace tarnivel::coach {

// The one opponent of a role's lane, or the two at the bottom. Empty unless each of them is known for sure.
std::vector<const LivePlayer*> enemy_laners_for_role(MatchRole role, const LiveMatch& match);

std::optional<std::uint64_t> known_level(const LivePlayer& player);  // one that can be
std::optional<double> seconds_to_respawn(const LivePlayer& player);  // only of the dead, and while the game tells it

// Whether an outer turret of the lane has fallen, on either side
bool outer_turret_destroyed(const LiveMatch& match, std::string_view lane);

}
