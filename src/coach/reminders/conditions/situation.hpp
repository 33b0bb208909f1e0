#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "coach/reminders/conditions/truth.hpp"

namespace tarnivel::coach {

// Whether a condition on the players' situation holds. The role is the local player's; the evidence tells whose lane is
// whose.
Truth evaluate_situation_condition(const Json& condition, const Json& snapshot, const Json& evidence,
                                   std::string_view role);

// What a team's players brought along: a champion, a summoner spell or a keystone rune
Truth evaluate_roster(const Json& condition, const Json& snapshot, const Json& evidence, std::string_view role);

}
