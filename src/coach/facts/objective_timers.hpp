#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The great monsters among these kinds that appear within a minute and a half
std::vector<std::string> objective_timer_entries(const Json& snapshot, const std::vector<std::string_view>& kinds);

}
