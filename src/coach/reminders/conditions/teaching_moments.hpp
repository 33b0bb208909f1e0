#pragma once
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"

// Simple moments that a coach points out: the player leaves home, his opponent has a new item, an ally was ganked, the
// minions move towards one side.
namespace tarnivel::coach {

ConditionAnswer evaluate_teaching_condition(const Json& condition, const ConditionContext& context);

// Follows what the rules ask about, and writes it into the readings: `waveMovement`, `selfLeftHome`,
// `opponentNewItems`. Once for each pass, before the rules.
void note_teaching_moments(ConditionMemory& memory, Json& readings, const ConditionContext& context);

}
