#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/facts/coach_live_context.hpp"
#include "coach/runtime/live_state_lock.hpp"
#include "services/live_client/recording_live_client.hpp"

namespace tarnivel::coach {

CoachLiveContext build_coach_live_context(const CoachServices& services, GuardedLiveState& live, LcuCycleResult cycle);
// Beside a tick, of what the game has just told
CoachLiveContext build_coach_live_context(const CoachServices& services, GuardedLiveState& live,
                                          const live_client::SharedSnapshot& told);

// Whether what the sidecar sees tells of this match: the whole view, or at least the map on a panel
bool observation_shows_match(const CoachServices& services, const Json& observation);

// The camera's lane in what the sidecar sees, or in what pages and local clients have told of the match
std::optional<CameraLaneEvidence> camera_view_evidence(const Json& observation);
std::optional<CameraLaneEvidence> jungle_runtime_evidence(const Json& bridge_context);

}
