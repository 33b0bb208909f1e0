#pragma once
#include <string>
#include <string_view>
#include "base/game/map_geometry.hpp"

namespace tarnivel {

// The part of the map that a point lies in, in Chinese words, as facts about a match name it: "小龙坑附近",
// "我方上半野区". Coarser than map_place_name(), and there is a name for every point. Without a team nothing is ours or
// theirs.
std::string map_region_name(MapPoint point, std::string_view team);
// The same for who reads English: "the enemy's upper jungle". Other texts stay as they are.
std::string english_region_name(std::string_view name);
bool is_river_region(std::string_view name);  // with the two pits

}
