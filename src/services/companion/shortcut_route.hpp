#pragma once
#include <string_view>
#include "services/companion/runtime_store.hpp"

namespace tarnivel::companion {

// What the player wants of the companion by a shortcut or one of its controls: "wake", "sleep", "quiet", "interrupt",
// "persona" and other words for them. What it doesn't know is only noted.
void store_session_route_shortcut(RuntimeStore& store, std::string_view intent, const Json& payload);

}
