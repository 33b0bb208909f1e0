#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/map_geometry.hpp"

namespace tarnivel::coach {

enum class LaneSide { own, other };

// Where the one living player of a position stands, as the minimap shows him. The evidence tells whose lane is whose.
// Nothing is guessed: two candidates are none.
std::optional<MapPoint> lane_player_map_position(const Json& players, const Json& minimap_positions,
                                                 std::string_view own_team, std::string_view position, LaneSide side,
                                                 const Json& evidence);

}
