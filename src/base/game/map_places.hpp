#pragma once
#include <optional>
#include <string_view>
#include "base/game/map_geometry.hpp"

namespace tarnivel {

// The part of the map that a point lies in, as a team calls it: "our_red_buff", "top_river", "baron". None for the
// bases, and between two parts.
std::optional<std::string_view> map_place_name(MapPoint point, bool is_order);

// Where "dragon", "elder", "baron", "herald" and "voidgrubs", or "grubs", appear
std::optional<MapPoint> objective_pit_position(std::string_view objective);

}
