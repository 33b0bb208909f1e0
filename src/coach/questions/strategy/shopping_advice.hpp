#pragma once
#include <optional>
#include "coach/questions/scoreboard/score_question.hpp"

// What to buy for a purpose, between two items, or for a friend. Nobody has an item plan for these.
namespace tarnivel::coach::strategy {

LiveAnswer who_buys_anti_heal(const ScoreQuestion& question);
LiveAnswer for_friend(const ScoreQuestion& question);  // what he should buy, or whether this item
LiveAnswer potions(const ScoreQuestion& question);
LiveAnswer control_ward(const ScoreQuestion& question);
LiveAnswer boots(const ScoreQuestion& question);
LiveAnswer support_upgrade(const ScoreQuestion& question);  // of a support's first item
// "Shadowflame or Void Staff first?"; nothing where he doesn't name two
std::optional<LiveAnswer> rather_of_two(const ScoreQuestion& question);

}
