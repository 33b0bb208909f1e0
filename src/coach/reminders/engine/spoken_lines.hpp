#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// Reminders of packs are written by many hands. What one of them has just said isn't said again by another, and no
// three of them come at once.
namespace tarnivel::coach {

struct ReminderEngineState;

struct LineMoment {
    double game_time = 0;
    std::uint64_t now_ms = 0;
    std::uint64_t fired_ms = 0;  // earlier than now for a line that was delayed
};

// True when the line must not be spoken; why is recorded.
bool check_spoken_duplicate(ReminderEngineState& state, const Json& rule, std::string_view line,
                            const LineMoment& moment);
void remember_spoken_line(ReminderEngineState& state, const Json& rule, std::string_view line,
                          const LineMoment& moment);

}
