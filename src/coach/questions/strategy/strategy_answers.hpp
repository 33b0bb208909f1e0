#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// How to play on, for who asks about more than the next step. Each rests on something of this match: a sentence that
// could stand in any other isn't worth saying.
namespace tarnivel::coach::strategy {

LiveAnswer win(const ScoreQuestion& question);        // "what's our win condition?"
LiveAnswer group(const ScoreQuestion& question);      // "split or group?"
LiveAnswer come_back(const ScoreQuestion& question);  // for who is behind
// "My top keeps dying, what do I do?"
LiveAnswer despite_friend(const ScoreQuestion& question);
LiveAnswer use_lead(const ScoreQuestion& question);  // for who is ahead

LiveAnswer stall(const ScoreQuestion& question);          // how to make the match long
LiveAnswer hold(const ScoreQuestion& question);           // against a siege
LiveAnswer begin_or_wait(const ScoreQuestion& question);  // whether to start a fight, or to let them come
LiveAnswer force_fight(const ScoreQuestion& question);    // how to make them come
LiveAnswer without_group(const ScoreQuestion& question);  // while his team won't come together
LiveAnswer why_lost(const ScoreQuestion& question);       // fights of all
LiveAnswer fight_job(const ScoreQuestion& question);      // what to do in a fight of all
LiveAnswer tempo(const ScoreQuestion& question);          // whether a long match is good for his team

// For a jungler who asks what to clear, or whether to gank, farm or invade
LiveAnswer clear_camps(const ScoreQuestion& question);

}
