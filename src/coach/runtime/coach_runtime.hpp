#pragma once
#include "base/core/log_throttle.hpp"
#include "coach/context/job_queue.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/runtime/ai_feature_policy.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/match_value_display_runtime.hpp"
#include "coach/runtime/running_line_source.hpp"
#include "coach/runtime/tick_loop.hpp"
#include "services/live_client/recording_live_client.hpp"

namespace tarnivel::settings {
class RuntimeLoadPolicy;
}

namespace tarnivel::coach {

// The live coach: what it works with and what it remembers. One managed object, from set-up to the end of the program.
// Locks are taken in the order of the members, and held for short steps only.
class CoachRuntime {
public:
    CoachRuntime(const bridge::ServiceContext& context, sidecar::SidecarManager& sidecar,
                 live_client::LiveClientPoll& live_client, backend::Service& backend);
    void start();  // ticks from now on

    std::uint64_t now_ms() const { return services.bridge.clock().unix_ms_u64(); }

private:
    CoachJobQueue jobs_;

public:
    const CoachServices services;
    MatchValueRuntime match_value;
    Guarded<MainlineRequests> mainline_requests;
    GuardedLiveState live;
    RunningLineSource line_source{services, live};
    AiFeaturePolicy feature_policy;
    MinuteLogGate sign_in_skips, phase_skips;  // for the log

private:
    void forward_sightings(const Scope& scope);
    void companion_switched();

    TickLoop loop_;
};

}
