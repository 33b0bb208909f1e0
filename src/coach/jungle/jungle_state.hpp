#pragma once
#include "coach/jungle/ally_participation.hpp"
#include "coach/jungle/jungle_call.hpp"
#include "coach/jungle/jungle_status.hpp"
#include "coach/jungle/jungler_tracking.hpp"

namespace tarnivel::coach {

struct JungleState {
    JungleCallState call;
    EnemyJungleTrackingState tracking;
    JungleCaches caches;
    AllyParticipationTracker participation;
    std::optional<JungleLiveRecord> live;  // of the last tick, while its evidence was fresh
};

}
