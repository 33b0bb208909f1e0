#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// What to do about wards, towers and waves, for who names which
namespace tarnivel::coach::strategy {

LiveAnswer ward(const ScoreQuestion& question);       // where: for a monster, in a lane or against somebody
LiveAnswer who_wards(const ScoreQuestion& question);  // "Whose job is it to ward?"
LiveAnswer trinket(const ScoreQuestion& question);    // which

LiveAnswer hold_tower(const ScoreQuestion& question);     // or let it go
LiveAnswer take_building(const ScoreQuestion& question);  // or leave
LiveAnswer wave_or_fight(const ScoreQuestion& question);  // "Do we clear the wave or hit them?"
LiveAnswer who_farms(const ScoreQuestion& question);      // a lane's minions

}
