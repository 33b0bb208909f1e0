#pragma once
#include "base/core/json.hpp"

namespace tarnivel::commands {

// What the program knows of a match without any review, for the card after it: how it ended, the player's figures
// beside his lane opponent's, and the scenes that are most worth seeing. Null where the payload doesn't have the
// player.
Json match_summary(const Json& payload, const Json& scene_manifest);

}
