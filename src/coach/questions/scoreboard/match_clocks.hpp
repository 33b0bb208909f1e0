#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// How long something takes or lasts
namespace tarnivel::coach::scores {

LiveAnswer clock(const ScoreQuestion& question);
LiveAnswer surrender(const ScoreQuestion& question);  // from when on
LiveAnswer plates(const ScoreQuestion& question);
LiveAnswer cannon(const ScoreQuestion& question);  // the next wave that has such a minion
LiveAnswer own_respawn(const ScoreQuestion& question);
LiveAnswer death_length(const ScoreQuestion& question);  // of who dies now
LiveAnswer inhibitors(const ScoreQuestion& question);
LiveAnswer buffs(const ScoreQuestion& question);  // of baron and the elder dragon
LiveAnswer cooldown(const ScoreQuestion& question);

}
