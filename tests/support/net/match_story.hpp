#pragma once
#include "base/core/json.hpp"

// One match of ten players, told by the game's clock.
namespace tarnivel::test {

inline constexpr double story_length = 900;  // seconds of the game

Json story_draft();               // as the League client tells it
Json story_session();             // the gameflow session of the match
Json story_at(double game_time);  // as the game tells it

}
