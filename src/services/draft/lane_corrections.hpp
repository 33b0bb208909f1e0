#pragma once
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::draft {

// What the player has corrected in who plays which lane, as it is kept: {myLaneAssignments, enemyLaneAssignments}.
// Nothing when the event isn't a correction; then the stored one stays.
std::optional<Json> apply_lane_corrections(const Json& event);

}
