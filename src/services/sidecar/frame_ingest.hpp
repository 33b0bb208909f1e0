#pragma once
#include "services/sidecar/frame_binding.hpp"
#include "services/sidecar/sidecar_core.hpp"

namespace tarnivel::sidecar {

// Takes in what the sidecar has just seen: decides whether it counts, keeps it and tells of it.
void ingest_observation_frame(SidecarCore& core, Json document, const SidecarRun& run);

// The same, once it is known which match the frame belongs to
void ingest_bound_frame(SidecarCore& core, Json document, const MatchContextBinding& binding, const SidecarRun& run);

}
