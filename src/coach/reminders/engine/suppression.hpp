#pragma once
#include <string_view>
#include "coach/reminders/engine/rule_firing.hpp"

// A reminder stays silent when the player hears the same from elsewhere. Each time is recorded, so that he can be told
// why, with the line as it would have sounded.
namespace tarnivel::coach {

// Notes why a rule wasn't spoken; whoever knows more adds it.
Json& record_suppression(ReminderEngineState& state, const Json& rule_id, const Json& text, double game_time,
                         std::string_view reason);

// Whether one of the program's own reminders, which the player has not switched off, speaks at this moment anyway.
bool covered_by_builtin(ReminderEngineState& state, const FiringRule& firing, const ReminderPass& pass,
                        double game_time);

// The first pack whose rule fires at a moment has it. True when the moment is another pack's already.
bool claim_pack_moment(ReminderEngineState& state, const FiringRule& firing, double game_time, std::uint64_t now_ms);

// Names the rules of other packs for which this one speaks.
void record_pack_merges(ReminderEngineState& state, const FiringRule& firing, double game_time);

}
