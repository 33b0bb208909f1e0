#pragma once
#include <optional>
#include <string_view>
#include "coach/lanes/status_evidence.hpp"

// Whether a player has the means to fight, as far as the game tells it
namespace tarnivel::coach {

inline constexpr double enough_resource = 0.3;  // of a mana bar

// Other resources than mana come back while fighting, so they're always enough. Of others than the local player the
// game doesn't tell how much mana they have.
Answer usual_resource(const LivePlayer& player);
bool needs_mana(const LivePlayer& player);  // false when that isn't known

}
