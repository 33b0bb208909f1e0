#pragma once
#include <optional>
#include <string_view>
#include "base/game/live_match.hpp"

// How reminder rules speak of players: by lane, and by when a dead one is back there.
namespace tarnivel::coach {

std::optional<std::string_view> lane_label_of(const LivePlayer& player);  // "TOP" … "SUPPORT"

// Against whom the player is in his lane: nobody while his role isn't known, as in practice
bool is_opponent_of(const LivePlayer& enemy, MatchRole own_role);

// Respawn and walk; none for the living.
std::optional<double> lane_return_seconds(const LivePlayer& player);

}
