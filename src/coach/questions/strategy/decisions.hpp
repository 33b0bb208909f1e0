#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// Whoever chooses between two things, or looks ahead of something that may happen, hears first which it is.
namespace tarnivel::coach::strategy {

LiveAnswer dare(const ScoreQuestion& question);          // "start it or wait for them?"
LiveAnswer way_in(const ScoreQuestion& question);        // "from the front or flank?"
LiveAnswer will_contest(const ScoreQuestion& question);  // whether they come for a great monster
LiveAnswer alone_there(const ScoreQuestion& question);   // whether a friend holds his lane by himself
LiveAnswer keep_spell(const ScoreQuestion& question);    // "ignite now or save it?"
LiveAnswer siege(const ScoreQuestion& question);         // whether the team brings towers down, and who does it
LiveAnswer their_goal(const ScoreQuestion& question);    // what the enemies want next

// Where the enemy whom he names is drawn next, as to a dragon that appears soon; empty for nowhere
std::string likely_goal(const ScoreQuestion& question);

}
