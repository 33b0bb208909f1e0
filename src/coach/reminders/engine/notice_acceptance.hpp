#pragma once
#include <cstdint>
#include <string_view>
#include "coach/context/tick_view.hpp"

// A notice is made in one tick and spoken later. Before that, the engine is asked whether it still holds. None of the
// questions changes anything.
namespace tarnivel::coach {

struct ReminderEngineState;

// "ok", or the test that fails: "accepts:expired" and the like
std::string_view reminder_voice_accepts(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms);
inline bool notice_sentence_window(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms) {
    return reminder_voice_accepts(state, notice, now_ms) == "ok";
}
// For one that is being spoken: its own time may have run out while what it rests on still holds.
bool reminder_resource_accepts(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms);
bool notice_in_teaching_window(const ReminderEngineState& state, const Json& notice);

}
