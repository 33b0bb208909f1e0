#pragma once
#include <optional>
#include "base/game/live_match.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"

namespace tarnivel::coach {

// By how much the player's side is ahead in what the rule's text quotes: {value1: {diff, leadSide}, …}. A figure that
// can't be told at the moment keeps its last value, so this is called in every tick. Nothing while one was never known.
std::optional<Json> rule_value_sources(ConditionMemory& memory, const Json& rule, const LiveMatch& match,
                                       MatchRole role);

}
