#pragma once
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What one tick knows for judging the player's situation.
struct StatusInputs {
    std::string champion_key;  // the player's own
    Json active_player;
    Json lane_assignments;  // both teams' lanes
    Json visual_evidence;   // what the sidecar saw, its map positions bound to those lanes
};

}
