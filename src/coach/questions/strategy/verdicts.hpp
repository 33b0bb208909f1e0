#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// Whoever asks whether, who or how many hears that first, and then why.
namespace tarnivel::coach::strategy {

LiveAnswer enough_tanks(const ScoreQuestion& question);
LiveAnswer frontline(const ScoreQuestion& question);  // whether a friend can take enough
LiveAnswer party(const ScoreQuestion& question);      // how many a great monster takes
LiveAnswer thief(const ScoreQuestion& question);      // whether they can steal it
LiveAnswer save_mana(const ScoreQuestion& question);
LiveAnswer alone_in_lane(const ScoreQuestion& question);   // while a friend roams
LiveAnswer without_friend(const ScoreQuestion& question);  // who has left the match
LiveAnswer play_with(const ScoreQuestion& question);       // how to fight beside a friend
LiveAnswer send_friend(const ScoreQuestion& question);     // "Should Braum stay with me or engage?"

// "Should I save my ult for the fight?", or begin with it
LiveAnswer keep_ultimate(const ScoreQuestion& question);
LiveAnswer help_friend(const ScoreQuestion& question);
LiveAnswer take_farm(const ScoreQuestion& question);     // that would be a friend's
LiveAnswer swap_lanes(const ScoreQuestion& question);    // with a friend
LiveAnswer peel_or_dive(const ScoreQuestion& question);  // by what his champion is for
LiveAnswer theft(const ScoreQuestion& question);         // whose ultimate Sylas should take
LiveAnswer without_splitter(const ScoreQuestion& question);
LiveAnswer wave_or_team(const ScoreQuestion& question);  // "catch the wave or go with them?"

}
