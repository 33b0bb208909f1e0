#pragma once
#include <optional>
#include "base/core/json.hpp"
#include "services/draft/draft_lineup.hpp"

namespace tarnivel::draft {

// What the player has corrected in who plays which lane, as it is kept: {myLaneAssignments, enemyLaneAssignments}.
// Nothing when the event isn't a correction; then the stored one stays.
std::optional<Json> apply_lane_corrections(const Json& event);

// A champion who gets another lane leaves his old one, and whoever held the new one loses it.
void correct_lanes(DraftTeams& teams, const Json& correction);

}
