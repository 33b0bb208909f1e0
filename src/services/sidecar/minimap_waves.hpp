#pragma once
#include "services/sidecar/panel_positions.hpp"

// The waves of minions that the sidecar sees on the map
namespace tarnivel::sidecar {

// With their age, which isn't known without the time of the frame; null when there are none.
Json read_minimap_waves(const Json& observation, std::optional<std::uint64_t> frame_age_ms);

// Adds what the map on a panel shows to the record of a frame that is of no other use: waves, and where allies stand.
void panel_minimap_waves(Json& record, const SidecarRuntimeState& state, const WatchedMatch& match);

}
