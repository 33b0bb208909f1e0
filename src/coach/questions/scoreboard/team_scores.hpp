#pragma once
#include "coach/facts/team_power.hpp"
#include "coach/questions/scoreboard/score_question.hpp"

// How the teams stand
namespace tarnivel::coach::scores {

std::uint64_t team_kills(const LiveMatch& match, Team team);
std::size_t towers_left(const LiveMatch& match, Team owner);

LiveAnswer lead(const ScoreQuestion& question);
LiveAnswer kills(const ScoreQuestion& question);
LiveAnswer dragons(const ScoreQuestion& question);
LiveAnswer next_dragon(const ScoreQuestion& question);  // its kind, and the soul's
LiveAnswer towers(const ScoreQuestion& question);
LiveAnswer next_tower(const ScoreQuestion& question);
LiveAnswer grubs(const ScoreQuestion& question);
LiveAnswer strongest(const ScoreQuestion& question);
LiveAnswer weakest(const ScoreQuestion& question);
// How long he takes to kill beside most players of this match
double relative_toughness(const LiveMatch& match, const LivePlayer& player);
inline constexpr double clearly_tougher = 1.25;
// Whoever can take the most; of a team a mage or marksman only where nobody else could stand in front
const LivePlayer* toughest_of_team(LivePlayers players);
const LivePlayer* toughest(const ScoreQuestion& question);  // of those whom he asks about and who are there
// "5/1/2"; of who has no kill yet, what he has bought. Or worded by this text
std::string why_strong(const ScoreQuestion& question, const LivePlayer& player, std::string_view key = {});
LiveAnswer lanes(const ScoreQuestion& question);
std::int64_t lane_lead(const LiveMatch& match, std::string_view lane);  // of the own players there, in gold
LiveAnswer missing(const ScoreQuestion& question);

}
