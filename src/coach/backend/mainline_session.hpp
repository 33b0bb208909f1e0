#pragma once
#include <optional>
#include <string>
#include "coach/context/tick_view.hpp"

// What the plan of a match is made for. How it is kept: MainlineMemory. What tells one plan from the next:
// coach/runtime/advice/plan_key.hpp.
namespace tarnivel::coach {

// What the League client knows of the game's version and queues, as the coach sends it along; null when it knows
// nothing
Json mainline_session_context(const CoachServices& services, const LiveMatch& match);
Json mainline_game_version(const CoachServices& services, const LiveMatch& match);  // its `gameVersion`

// Names the match, player, line-up, role and language that a plan belongs to; none while that isn't known. With another
// name, another session begins.
std::optional<std::string> mainline_session_auth(const CoachServices& services, const Json& client_context);

}
