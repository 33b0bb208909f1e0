#pragma once
#include <string_view>
#include "base/core/json.hpp"

// Which team is expected to be stronger when: "team_power_context_v1", from the plan for the match. It has windows of
// game time, each with a state such as "ally_slight" or "enemy_strong".
namespace tarnivel::coach {

// In a plan, a policy or a profile; or the document itself, if it looks like one. None where there is none.
const Json* find_team_power_context(const Json& document);

// Whether the context, or one of its windows, is meant for this moment of the match and not only for reference.
bool is_game_time_strength_context(const Json& context);
bool is_usable_power_window(const Json& window);

// From its start up to, but not including, its end. False for bounds that contradict each other.
bool window_contains_time(const Json& window, double game_time);

// The context with the window of this moment as its current one; else an unavailable one with the reason.
Json current_team_power_window(const Json& context, double game_time);
Json build_team_power_context(std::string_view reason);  // for when nothing is known

}
