#include "coach/runtime/lane_return_timers.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json lane_return_timers_payload(const CoachServices&, const GuardedLiveState&) {
    return missing<"coach: opponents' return timers", Json>();
}

}
