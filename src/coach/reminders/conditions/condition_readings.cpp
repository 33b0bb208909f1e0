#include "coach/reminders/conditions/condition_readings.hpp"
#include <algorithm>
#include "coach/reminders/conditions/condition_fields.hpp"
#include "coach/reminders/conditions/lane_wave.hpp"
#include "coach/reminders/conditions/teaching_moments.hpp"

namespace tarnivel::coach {

void complete_condition_readings(ReminderEngineState& state, Json& readings, const ConditionContext& context) {
    note_teaching_moments(state.teaching, readings, context);
    const bool asks_for_waves = std::ranges::any_of(context.pass.rules.items(), [](const Json& rule) {
        return rule["enabled"].as_bool() == true && has_condition(rule, {"lane_wave"});
    });
    if (asks_for_waves)
        track_lane_wave_holds(state.lane_wave_holds, readings, context.pass.now_ms);
    else
        state.lane_wave_holds.clear();
}

}
