#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// How the teams stand
namespace tarnivel::coach::scores {

LiveAnswer lead(const ScoreQuestion& question);
LiveAnswer kills(const ScoreQuestion& question);
LiveAnswer dragons(const ScoreQuestion& question);
LiveAnswer next_dragon(const ScoreQuestion& question);  // its kind, and the soul's
LiveAnswer towers(const ScoreQuestion& question);
LiveAnswer next_tower(const ScoreQuestion& question);
LiveAnswer grubs(const ScoreQuestion& question);
LiveAnswer strongest(const ScoreQuestion& question);
LiveAnswer weakest(const ScoreQuestion& question);
LiveAnswer lanes(const ScoreQuestion& question);
LiveAnswer missing(const ScoreQuestion& question);

}
