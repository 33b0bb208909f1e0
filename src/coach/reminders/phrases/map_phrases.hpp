#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What can be seen on the map: "下路兵线正在往对面推", "我方射手在对面半区", "对位血量低于30%"; and what a team is made
// of: "敌方阵容里有硬控的英雄至少2个". Numbers are written in digits here.
std::optional<Json> parse_map_state_phrase(std::string_view phrase);

}
