#pragma once
#include "base/core/json.hpp"

// One match of ten players, told by the game's clock.
namespace tarnivel::test {

inline constexpr double story_length = 900;  // seconds of the game

// What the League client tells of it: champions are numbers. The draft is a ranked one; after its last step all have
// chosen.
inline constexpr int draft_length = 8;
Json story_draft(int steps = draft_length);
Json story_session();  // the gameflow session of the match
// Any of these documents with the player in another lane ("JUNGLE"): who was there is in the middle now, in both teams.
Json with_player_in(std::string_view position, const Json& document);

std::string story_puuid(int place);  // the ten players', the own team first

Json story_at(double game_time);  // as the game tells it

}
