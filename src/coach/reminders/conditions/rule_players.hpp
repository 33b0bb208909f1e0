#pragma once
#include <optional>
#include <span>
#include <string_view>
#include "base/game/player_names.hpp"

// How reminder rules speak of players: by name, by lane, and by when a dead one is back there.
namespace tarnivel::coach {

// The lanes come from the context's assignments and the user's corrections of them.
std::optional<std::string_view> resolve_player_lane(const Json& player, const Json& lane_context,
                                                    std::string_view own_team);

// Respawn and walk; none for the living.
std::optional<double> lane_return_seconds(const Json& player, const Json& lane_context, std::string_view own_team);

}
