#pragma once
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What a condition of a reminder is in the words of a player, of the service or of a lesson, such as "我到六级" or
// "我比对位等级高至少2级". Nothing for what can't be read, never a part of it.
std::optional<Json> parse_condition_phrase(std::string_view phrase);

// All of a list, or nothing
std::optional<Json> parse_condition_phrase_list(const Json& phrases);

}
