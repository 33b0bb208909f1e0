#pragma once
#include "base/core/json.hpp"

namespace tarnivel::reader {

// "我到6级" becomes "我等级小于6级", with how often that is said, from that phrase on; false where the program knows no
// opposite.
bool turn_round(Json& phrases, std::size_t first = 0);

}
