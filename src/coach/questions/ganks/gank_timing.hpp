#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// In the first minutes, one sentence on how such ganks usually go at the player's rank; none where that isn't known.
std::optional<std::string> gank_time_estimate(const Json& facts, std::string_view locale);

}
