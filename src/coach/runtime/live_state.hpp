#pragma once
#include <stop_token>
#include <vector>
#include "base/core/async.hpp"
#include "coach/facts/sightings.hpp"
#include "coach/facts/status_presence.hpp"
#include "coach/guidance/status_authority.hpp"
#include "coach/jungle/jungle_state.hpp"
#include "coach/lanes/role_status.hpp"
#include "coach/reminders/library/match_notices.hpp"
#include "coach/runtime/status/status_state.hpp"

namespace tarnivel::coach {

// Everything that the coach remembers of the running match. Each part belongs to the library that it comes from; they
// share one lock, which nobody holds while he waits, writes a file or tells others.
struct CoachLiveState {
    SightingsMemory sightings;
    OverlapPresenceMemory presence;
    SelfOcclusionMemory occlusion;
    LanesState lanes;
    JungleState jungle;
    StatusAuthorityMemory status_authority;
    NoticesState notices;
    StatusState status;
    Json quest_plan;

    // Requests that were made for what the screen showed
    std::vector<std::stop_source> pending_requests;
    void abort_pending_request_tasks() {
        for (std::stop_source& request : pending_requests) request.request_stop();
        pending_requests.clear();
    }
};
using GuardedLiveState = Guarded<CoachLiveState>;

}
