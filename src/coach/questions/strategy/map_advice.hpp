#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// What to do about wards, towers, waves and camps, for who names which
namespace tarnivel::coach::strategy {

LiveAnswer ward(const ScoreQuestion& question);       // where: for a monster, in a lane or against somebody
LiveAnswer who_wards(const ScoreQuestion& question);  // "Whose job is it to ward?"

LiveAnswer hold_tower(const ScoreQuestion& question);        // or let it go
LiveAnswer wave_or_fight(const ScoreQuestion& question);     // "Do we clear the wave or hit them?"
LiveAnswer tower_or_monster(const ScoreQuestion& question);  // "Mid tower or dragon?"
LiveAnswer recall_in_time(const ScoreQuestion& question);    // or farm, before a great monster appears

LiveAnswer super_minions(const ScoreQuestion& question);  // what to do about those of the enemies

LiveAnswer no_camps(const ScoreQuestion& question);   // where a jungler goes whose camps are gone
LiveAnswer scuttle(const ScoreQuestion& question);    // whether to fight for it
LiveAnswer give_buff(const ScoreQuestion& question);  // the blue or the red one, to a friend

}
