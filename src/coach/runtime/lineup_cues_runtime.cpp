#include "coach/runtime/lineup_cues_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_lineup_cues_runtime(const CoachServices&, GuardedLiveState&, const TickView&) {
    missing<"coach: cues about the line-up">();
}

}
