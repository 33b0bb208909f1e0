#pragma once
#include <span>
#include "coach/reminders/conditions/condition_context.hpp"

// What a team's champions are good at, how far they reach, when they are strong and which damage they deal.
namespace tarnivel::coach {

// The players are those of the team that the condition means.
ConditionAnswer evaluate_lineup_roster(const Json& condition, std::span<const LivePlayer* const> team);

}
