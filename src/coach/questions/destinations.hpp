#pragma once
#include <optional>
#include <span>
#include <string_view>
#include "base/game/map_geometry.hpp"

namespace tarnivel::coach {

// Places that a player may want to walk to, as questions name them: lanes and great monsters
struct Destination {
    std::string_view name;
    MapPoint at;
};
std::span<const Destination> destinations();
std::optional<MapPoint> destination_point(std::string_view name);

}
