#include "services/telemetry/growth/objective_timers.hpp"

namespace tarnivel::telemetry {

bool ObjectiveTimers::take(const ObjectiveKill& kill) {
    constexpr std::int64_t dragon_ms = 300'000, great_ms = 360'000;
    constexpr int dragons_for_elder = 4;
    auto& timer = of(kill.objective);
    if (!timer || kill.at_ms < *timer) return false;
    if (kill.objective == Objective::baron || kill.objective == Objective::elder) timer = kill.at_ms + great_ms;
    if (kill.objective != Objective::dragon) return true;

    if (kill.team != 100 && kill.team != 200) return false;
    if (++dragons[kill.team == 100 ? 0 : 1] == dragons_for_elder) {
        timer.reset();
        of(Objective::elder) = kill.at_ms + great_ms;
    } else {
        timer = kill.at_ms + dragon_ms;
    }
    return true;
}

}
