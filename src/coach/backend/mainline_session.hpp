#pragma once
#include <optional>
#include <string>
#include "coach/context/tick_view.hpp"

// What the plan of a match is made for. How it is kept: MainlineMemory. What tells one plan from the next:
// coach/runtime/advice/plan_key.hpp.
namespace tarnivel::coach {

// Names the match, player, line-up, role and language that a plan belongs to; none while that isn't known. With another
// name, another session begins.
std::optional<std::string> mainline_session_auth(const CoachServices& services, const Json& client_context);

}
