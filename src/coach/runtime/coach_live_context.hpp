#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/facts/coach_live_context.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

CoachLiveContext build_coach_live_context(const CoachServices& services, GuardedLiveState& live, Json snapshot);

// What the sidecar sees; null when it can't be relied on
Json usable_sidecar_observation(const CoachServices& services, std::string_view champion_key,
                                const Json& client_context);

// The camera's lane in what the sidecar sees, or in what pages and local clients have told of the match
std::optional<CameraLaneEvidence> camera_view_evidence(const Json& observation);
std::optional<CameraLaneEvidence> jungle_runtime_evidence(const Json& bridge_context);

}
