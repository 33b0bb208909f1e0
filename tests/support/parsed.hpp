#pragma once
#include "base/core/json.hpp"

namespace tarnivel {

// A document that a test has written itself
inline Json parsed(std::string_view text) { return parse_json(text).value(); }

}
