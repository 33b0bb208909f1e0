/*
 * Works out from a kill when the next monster comes, and refuses kills that come before their
 * timer or have none running.
 */
#include "services/telemetry/growth/objective_timers.hpp"

namespace tarnivel::telemetry {

bool ObjectiveTimers::take(const ObjectiveKill& kill) {
    using namespace great_monsters;
    auto& timer = of(kill.objective);
    if (!timer || kill.at_ms < *timer) return false;
    if (kill.objective == Objective::baron) timer = kill.at_ms + ms_of(baron.returns);
    if (kill.objective == Objective::elder) timer = kill.at_ms + ms_of(elder.returns);
    if (kill.objective != Objective::dragon) return true;

    // Dragons are counted per team, so one without a team is refused before any count changes.
    if (kill.team != 100 && kill.team != 200) return false;
    if (++dragons[kill.team == 100 ? 0 : 1] == dragons_for_soul) {
        timer.reset();
        of(Objective::elder) = kill.at_ms + ms_of(elder.returns);
    } else {
        timer = kill.at_ms + ms_of(dragon.returns);
    }
    return true;
}

}
