#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// What to do about monsters, great and small, and about inhibitors
namespace tarnivel::coach::strategy {

LiveAnswer tower_or_monster(const ScoreQuestion& question);  // "Mid tower or dragon?"
LiveAnswer recall_in_time(const ScoreQuestion& question);    // or farm, before a great monster appears
LiveAnswer spoils(const ScoreQuestion& question);            // what to take after a fight, or for what they take
LiveAnswer steal(const ScoreQuestion& question);             // from them
LiveAnswer solo(const ScoreQuestion& question);              // a great monster
LiveAnswer prepare(const ScoreQuestion& question);           // for one that comes soon
LiveAnswer side_of_map(const ScoreQuestion& question);       // where the next one is
LiveAnswer answer_them(const ScoreQuestion& question);       // while they take one
LiveAnswer bait(const ScoreQuestion& question);              // them with it
LiveAnswer interrupted(const ScoreQuestion& question);       // "We're on Baron and they come"
LiveAnswer super_minions(const ScoreQuestion& question);     // while an inhibitor is down

LiveAnswer no_camps(const ScoreQuestion& question);   // where a jungler goes whose camps are gone
LiveAnswer robbed(const ScoreQuestion& question);     // by their jungler, again and again
LiveAnswer scuttle(const ScoreQuestion& question);    // whether to fight for it
LiveAnswer give_buff(const ScoreQuestion& question);  // the blue or the red one, to a friend

}
