/*
 * Fills in the shared readings of a pass, doing the costlier tracking only for kinds of conditions
 * that some rule asks for. Crossings come first, so that the later steps get readings that already
 * have them.
 */
#include "coach/reminders/conditions/condition_readings.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/lane_priority.hpp"
#include "coach/reminders/conditions/lane_wave.hpp"
#include "coach/reminders/conditions/teaching_moments.hpp"

namespace tarnivel::coach {

void complete_condition_readings(ConditionMemory& memory, Json& readings, const ConditionContext& context) {
    if (memory.asks_lane_priority || memory.asked_kinds.contains(ConditionKind::lane_over_river))
        readings.set("laneCrossings", track_lane_crossings(memory.lane_crossings, context));
    note_teaching_moments(memory, readings, context);
    if (memory.asks_lane_priority) estimate_lane_wave_priority(readings, context.pass.receipt, context.pass.now_ms);
    // Without such a rule the holds are dropped, so one switched on later doesn't inherit an old
    // duration.
    if (memory.asked_kinds.contains(ConditionKind::lane_wave))
        track_lane_wave_holds(memory.lane_wave_holds, readings, context.pass.now_ms);
    else
        memory.lane_wave_holds.clear();
}

}
