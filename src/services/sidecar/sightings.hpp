#pragma once
#include "services/sidecar/runtime_state.hpp"

namespace tarnivel::sidecar {

// Keeps a separate look at the minimap when it belongs to the last frame and is fresh. True when it was kept.
bool accept_minimap_sighting(SidecarRuntimeState& state, Json sighting, std::uint64_t now_ms);

}
