#pragma once
#include "services/sidecar/panel_positions.hpp"

// Between two frames the sidecar looks at the minimap alone, so that an enemy who shows himself is known at once.
namespace tarnivel::sidecar {

// Keeps such a look when it belongs to the last frame and is newer than what is kept. True when it was.
bool accept_minimap_sighting(SidecarRuntimeState& state, Json sighting, std::uint64_t now_ms);

// Who is seen on the map now, be it the minimap or that of a panel; null when no enemy is.
Json panel_sightings_from_observation(const SidecarRuntimeState& state, const WatchedMatch& match);

// Whether such a record still says how it is: the same sidecar watches the same match.
bool sightings_still_hold(const Json& sightings, const SidecarRuntimeState& state, const WatchedMatch& match);

}
