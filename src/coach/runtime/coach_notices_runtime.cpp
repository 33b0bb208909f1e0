#include "coach/runtime/coach_notices_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_coach_notices_tick(const CoachServices&, GuardedLiveState&, const TickView&) {
    missing<"reminders: engine">();
}

}
