#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// How players compare with all others, or with their team
namespace tarnivel::coach::scores {

LiveAnswer ranking(const ScoreQuestion& question);        // who has the most or least of something, or his own place
LiveAnswer participation(const ScoreQuestion& question);  // in which part of his team's kills he had a hand
LiveAnswer reason(const ScoreQuestion& question);         // why a lane, or the match, is being lost
LiveAnswer rival(const ScoreQuestion& question);          // who of his team can take on an enemy
LiveAnswer hurts(const ScoreQuestion& question);          // why an enemy deals so much to the player
LiveAnswer ultimates(const ScoreQuestion& question);      // which enemies have none yet

}
