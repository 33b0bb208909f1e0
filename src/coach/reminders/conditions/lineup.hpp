#pragma once
#include <span>
#include <string_view>
#include "coach/reminders/conditions/condition_context.hpp"

// What a team's champions are good at, how far they reach, when they are strong and which damage they deal.
namespace tarnivel::coach {

// One of the ten tags of line-ups: "cc", "mobile", "engage", "catch", "poke", "split", "global", "peel", "teamfight"
// and "disengage"
Truth player_has_lineup_tag(const LivePlayer& player, std::string_view tag);

// The players are those of the team that the condition means.
ConditionAnswer evaluate_lineup_roster(const Json& condition, std::span<const LivePlayer* const> team);

}
