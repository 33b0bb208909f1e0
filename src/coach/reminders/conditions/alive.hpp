#pragma once
#include <optional>
#include "coach/reminders/conditions/condition_context.hpp"

// Conditions on who is alive and who returns soon.
namespace tarnivel::coach {

struct LifeHistory;

std::optional<AliveCounts> alive_counts(const LiveMatch& match);

// Whether one side has more players alive, now or once the dead are back
ConditionAnswer evaluate_alive_lead(const Json& condition, const ConditionContext& context, LifeHistory& history);

// Who is dead, or back soon. The player of the answer is, of those it holds for, the one who returns first.
ConditionAnswer evaluate_lives(const Json& condition, const ConditionContext& context);

}
