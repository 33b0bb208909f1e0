#pragma once
#include <optional>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// How far the player's side is ahead in what the condition compares; nothing when a player it needs can't be told.
struct TeamDifference {
    double value = 0;
    double scale = 1;  // how many players' worth it is
};
std::optional<TeamDifference> team_diff_value(const Json& condition, const LiveMatch& match, MatchRole role);

}
