#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whose lane is whose: the drafted lanes of both teams, and the user's corrections.
std::optional<std::string_view> assigned_lane_label(const Json& player, bool is_ally, const Json& evidence);

// How far the player's side is ahead in what the condition compares; nothing when a player it needs can't be told.
struct TeamDifference {
    double value = 0;
    double scale = 1;  // how many players' worth it is
};
std::optional<TeamDifference> team_diff_value(const Json& condition, const Json& snapshot, const Json& player,
                                              std::string_view role, const Json& evidence);

}
