#pragma once
#include <cstdint>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::mayhem {

// The augments that the player ended a finished Mayhem match with, in their order. None unless the details are sure
// about it: choices are confirmed by them for good.
std::vector<std::int64_t> mayhem_history_augments(const Json& detail, std::int64_t game_id, std::string_view puuid);

}
