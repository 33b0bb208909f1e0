#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

// A whole document, or the object that stands in the middle of prose: backends that ask a model answer like that.
std::optional<Json> parse_json_in_prose(std::string_view text);

}
