#pragma once
#include "base/core/json.hpp"

// What the phone shows during a match. Each is an empty object, or null for a light, when there is nothing to show.
namespace tarnivel::rooms {

Json build_quest_section(const Json& quest_state);
Json build_mainline_section(const Json& plan);
Json mainline_from_quest(const Json& quest_section);  // in place of a plan: the task that the player looks at
Json status_light_tone(const Json& light);

// The line that the overlay shows; null when it is hidden or has no words.
Json live_guidance(const Json& card, std::uint64_t now_ms);

}
