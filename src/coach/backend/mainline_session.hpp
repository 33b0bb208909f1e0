#pragma once
#include <optional>
#include <string>
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// What the League client knows of the game's version and queues, as the coach sends it along; null when it knows
// nothing
Json mainline_session_context(const CoachServices& services, const Json& snapshot);

// Names the match, player and line-up that a plan belongs to; none while that isn't known.
std::optional<std::string> mainline_session_auth(const CoachServices& services, const Json& client_context);
std::string mainline_plan_key(const CoachServices& services);  // changes with the plan

}
