#pragma once
#include "coach/facts/lane_positions.hpp"

namespace tarnivel::coach {

// What shows that the player is close enough to a lane to be there in a moment: "ostrel_self_minimap_strong_coord" and
// the like; empty when nothing does. The target is the icon of whom he would go to.
std::string_view strong_proximity_source(const Json& visual_evidence, const Json& live_context, const OwnChampion& self,
                                         std::string_view lane, const Json& target);

}
