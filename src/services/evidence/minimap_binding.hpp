#pragma once
#include "base/game/live_match.hpp"

namespace tarnivel::evidence {

// Tells the icons on the minimap who they are: each is bound to the one player of the line-up with its champion, or
// says why it isn't. The bound icons replace the old ones wherever those stand.
void build_map_position_evidence(Json& observation, const Json& client_context, const Json& lane_assignments,
                                 const LiveMatch& match);

}
