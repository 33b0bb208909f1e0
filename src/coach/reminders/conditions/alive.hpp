#pragma once
#include <optional>
#include "coach/reminders/conditions/condition_context.hpp"

// Conditions on who is alive and who returns soon.
namespace tarnivel::coach {

struct LifeHistory;

std::optional<AliveCounts> alive_counts(const LiveMatch& match);

// Of the kinds "alive_advantage", "alive_diff", "alive_lead_ending", "life_state" and "respawn_within". The player of
// the answer is, of those it holds for, the one who returns first.
ConditionAnswer evaluate_alive_condition(const Json& condition, const ConditionContext& context, LifeHistory& history);

}
