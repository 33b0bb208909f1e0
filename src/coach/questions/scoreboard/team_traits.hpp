#pragma once
#include "coach/facts/damage_kinds.hpp"
#include "coach/questions/scoreboard/score_question.hpp"

// What the champions and items of a team are good for
namespace tarnivel::coach::scores {

LiveAnswer damage_kinds(const ScoreQuestion& question);  // AP or AD: of who is named, else of a team
LiveAnswer own_damage(const ScoreQuestion& question);    // why the player does so little
LiveAnswer traits(const ScoreQuestion& question);        // who engages, who has hard crowd control
// Against such damage, on average of those enemies about whom it is known
std::optional<double> their_resistance(const LiveMatch& match, DamageKind kind);
std::vector<std::string> strong_late(const ScoreQuestion& question, Team team);
LiveAnswer scaling(const ScoreQuestion& question);  // who is strong late

}
