#pragma once
#include "coach/reminders/engine/rule_evaluation.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// Before each pass: what is remembered belongs to this match, and nothing of it lies in the future.
void follow_match(ReminderEngineState& state, const ReminderPass& pass, double game_time);

// After a reconnect, or a time in which nobody looked, the game tells of what is long over.
void follow_events(ReminderEngineState& state, const PassPlayer& player, std::uint64_t now_ms);

}
