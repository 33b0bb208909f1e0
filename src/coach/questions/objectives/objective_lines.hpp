#pragma once
#include <string>
#include "coach/questions/objectives/objective_question.hpp"

// Who decides whether a great monster can be taken, and how that is said in one line
namespace tarnivel::coach {

const ArrivalRow* first_respawning_enemy(const ObjectiveQuestion& question);
const ArrivalRow* latest_missing_ally(const ObjectiveQuestion& question);
bool is_bot_lane_dead(const ObjectiveQuestion& question);  // and won't be there
bool enemy_may_teleport(const ObjectiveQuestion& question, const ArrivalRow& row);

// By the scoreboard alone: who lives, or is back before the fight ends
struct Survivors {
    std::size_t allies = 0, enemies = 0;
    bool is_complete = false;  // five on each side, and nothing about them unknown
};
Survivors alive_now(const ObjectiveQuestion& question);
Survivors alive_through_finish(const ObjectiveQuestion& question);

std::string short_monster_name(std::string_view objective, std::string_view locale);
std::string player_word(std::string_view role, std::string_view locale);  // of either team
std::string fight_phrase(const ObjectiveQuestion& question);
std::string situation_line(const ObjectiveQuestion& question);
std::string late_ally_line(const ObjectiveQuestion& question, const ArrivalRow& ally);
std::string respawning_enemy_line(const ObjectiveQuestion& question, const ArrivalRow& enemy);
// What speaks most for the own side, for short answers
std::string strength_line(const ObjectiveQuestion& question);

}
