#pragma once
#include "base/core/json.hpp"

namespace tarnivel {

// Of the text that to_text() would give, without writing it
std::size_t json_text_size(const Json& value);

}
