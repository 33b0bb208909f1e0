#pragma once
#include <span>
#include "coach/reminders/engine/rule_evaluation.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// The readings of a pass, completed with what the engine itself knows. Conditions read them from there:
// objectiveCycles, reminderGameId, resourceCall (news) and resourceCallState (what holds), among others. The estimates
// are all that the champion tracker has made.
Json build_evaluation_context(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player,
                              std::span<const TrackedChampionEstimate> estimates);

}
