#pragma once
#include "coach/facts/damage_kinds.hpp"
#include "coach/questions/scoreboard/score_question.hpp"

// How single players stand. Who names nobody asks about himself, or his opponent.
namespace tarnivel::coach::scores {

std::optional<std::int64_t> average_worth_of_enemies(const LiveMatch& match);  // of what each has bought

// "armor", "ability_power" and the like. Only of himself the game tells all; of others what their champions, levels and
// items give.
std::optional<double> figure_of(const LiveMatch& match, const LivePlayer& player, std::string_view figure);
std::optional<double> resistance_of(const LiveMatch& match, const LivePlayer& player, DamageKind kind);  // against it

// "Good", "all right" or "a bit low" before what is judged, by its share of what would be good
LiveAnswer judged(const ScoreQuestion& question, double share, const std::string& line);

LiveAnswer level(const ScoreQuestion& question);
LiveAnswer next_spike(const ScoreQuestion& question);  // the next level of an ultimate
LiveAnswer kill_score(const ScoreQuestion& question);
LiveAnswer farm(const ScoreQuestion& question);
LiveAnswer gold(const ScoreQuestion& question);
LiveAnswer health(const ScoreQuestion& question);
LiveAnswer figure(const ScoreQuestion& question);  // armor, ability power and the like
LiveAnswer comparison(const ScoreQuestion& question);
LiveAnswer items(const ScoreQuestion& question);   // what somebody has, or who has a certain one
LiveAnswer spells(const ScoreQuestion& question);  // the same of summoner spells

std::string item_name(const ScoreQuestion& question, std::uint64_t id);  // in the player's language

}
