#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// Where everybody was by the official timeline. The player couldn't see that, so reviews may count with it, but not
// hold it against him.
Json official_timeline_coordinates(const Json& timeline, std::string_view source, std::int64_t focus);

}
