#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// A line of a lesson, trimmed, when it can be said as it stands: short, without places to fill in other than a lane
// that one of the conditions brings, and without words that only make sense to somebody who reads.
std::optional<std::string> speakable_rule_text(const Json& text, const Json& conditions);

}
