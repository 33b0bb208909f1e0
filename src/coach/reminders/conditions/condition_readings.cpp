#include "coach/reminders/conditions/condition_readings.hpp"
#include "coach/reminders/conditions/lane_wave.hpp"
#include "coach/reminders/conditions/teaching_moments.hpp"

namespace tarnivel::coach {

void complete_condition_readings(ReminderEngineState& state, Json& readings, const ConditionContext& context) {
    note_teaching_moments(state, readings, context);
    if (state.asked_kinds.contains("lane_wave"))
        track_lane_wave_holds(state.lane_wave_holds, readings, context.pass.now_ms);
    else
        state.lane_wave_holds.clear();
}

}
