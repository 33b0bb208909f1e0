#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// Whoever chooses between two things, or looks ahead of something that may happen, hears first which it is.
namespace tarnivel::coach::strategy {

LiveAnswer dare(const ScoreQuestion& question);          // "start it or wait for them?"
LiveAnswer way_in(const ScoreQuestion& question);        // "from the front or flank?"
LiveAnswer will_contest(const ScoreQuestion& question);  // whether they come for a great monster
LiveAnswer alone_there(const ScoreQuestion& question);   // whether a friend holds his lane by himself
LiveAnswer keep_spell(const ScoreQuestion& question);    // "ignite now or save it?"

}
