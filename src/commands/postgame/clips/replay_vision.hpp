#pragma once
#include "base/core/json.hpp"

namespace tarnivel::commands {

inline constexpr std::string_view current_observer = "current_observer";  // films what the replay shows anyway

// Whose sight a replay shows, by its render documents before and after it was filmed: everything on the map, or what
// one side or player saw, though nobody can tell which.
Json replay_vision(const Json& before, const Json& after);

}
