#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// What to do about one enemy. Whoever asks about an ability of his, how to get away or where he is weak hears that, and
// not merely who is stronger.
namespace tarnivel::coach::strategy {

// "How do I play against Karma?", or against his own opponent; with what he wants of it as the plan's "wish"
LiveAnswer approach(const ScoreQuestion& question);
LiveAnswer escape(const ScoreQuestion& question);        // from an enemy who is after him, or out of a fight
LiveAnswer lane_place(const ScoreQuestion& question);    // where to stand in lane
LiveAnswer friend_place(const ScoreQuestion& question);  // where a friend should stand in fights
LiveAnswer trade_lives(const ScoreQuestion& question);   // whether it's worth to die for him
LiveAnswer team_weakness(const ScoreQuestion& question);

}
