#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The first enemy the condition speaks of who is still without Flash, as the facts "flash_in" (seconds), "position" and
// "flash_champion"; nothing when there is none.
std::optional<Json> evaluate_flash_down(const Json& condition, const Json& flash_timers, std::string_view own_role,
                                        std::optional<double> game_time, std::uint64_t now_ms);

}
