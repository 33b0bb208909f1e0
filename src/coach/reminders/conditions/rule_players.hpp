#pragma once
#include <optional>
#include <span>
#include <string_view>
#include "base/core/json.hpp"

// How reminder rules speak of players: by name, by lane, and by when a dead one is back there.
namespace tarnivel::coach {

// The one player whom a name denotes, with or without the tag; none when it fits several.
const Json* find_player_by_name(std::string_view name, std::span<const Json> roster);
bool denotes_player(std::string_view name, const Json& player, std::span<const Json> roster);  // one of the roster

// The lanes come from the context's assignments and the user's corrections of them.
std::optional<std::string_view> resolve_player_lane(const Json& player, const Json& lane_context,
                                                    std::string_view own_team);

// Respawn and walk; none for the living.
std::optional<double> lane_return_seconds(const Json& player, const Json& lane_context, std::string_view own_team);

}
