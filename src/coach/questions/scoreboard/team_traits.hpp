#pragma once
#include "coach/questions/scoreboard/score_question.hpp"

// What the champions and items of a team are good for
namespace tarnivel::coach::scores {

LiveAnswer damage_kinds(const ScoreQuestion& question);  // AP or AD: of who is named, else of a team
LiveAnswer own_damage(const ScoreQuestion& question);    // why the player does so little
LiveAnswer traits(const ScoreQuestion& question);        // who engages, who has hard crowd control
std::vector<std::string> strong_late(const ScoreQuestion& question, Team team);
LiveAnswer scaling(const ScoreQuestion& question);  // who is strong late

}
