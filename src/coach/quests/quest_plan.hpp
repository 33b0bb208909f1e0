#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Readers for "quest_plan_v1": the tasks that the backend has chosen for a match.
namespace tarnivel::coach {

inline constexpr std::string_view early_plan = "early_plan", post_laning_plan = "post_laning_plan";

bool is_usable_quest_plan(const Json& plan);  // has tasks, and doesn't say that there are none
std::string_view quest_plan_phase_id(const Json& plan);

// Names the match that a state of the tasks belongs to, for the files that developers keep.
std::string quest_game_key(const Json& quest_state, const Json& plan);

}
