#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The program's own lines about a missing or roaming enemy say more exactly what that enemy does, once it is known.
// Nothing for lines that users wrote themselves.
std::optional<std::string_view> roam_line(std::string_view written, const Json& params, bool is_english);

}
