#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>
#include "base/core/json.hpp"

// Readers for what lessons about a match-up say, and for timers of Flash
namespace tarnivel::coach {

// Who the lesson expects to be stronger in lane at that level, and under which key it says so: -1, 0 or 1
std::optional<std::pair<int, std::string>> expected_power(const Json& lesson_power, std::int64_t level);

// Whether the lesson's word on the target's cooldown may be passed on
bool is_usable_cooldown_claim(const Json& claim, const Json& lesson, std::string_view target_champion);

bool is_running_flash_timer(const Json& timer, std::string_view role, std::string_view champion, double game_time,
                            std::uint64_t now_ms);

}
