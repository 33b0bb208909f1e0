#pragma once
#include <cstdint>
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/reminders/engine/state.hpp"

// A notice is made in one tick and spoken later. Before that, the engine is asked whether it still holds. None of the
// questions changes anything.
namespace tarnivel::coach {

// "ok", or the test that fails: "accepts:expired" and the like
std::string_view reminder_voice_accepts(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms);
// For one that is being spoken: its own time may have run out while what it rests on still holds.
bool reminder_resource_accepts(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms);
bool notice_in_teaching_window(const ReminderEngineState& state, const Json& notice);

// Whether the notice's rule is still in force, or its purchase still the one to make.
bool coach_notice_rule_is_current(const CoachServices& services, const Json& notice);

}
