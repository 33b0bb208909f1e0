#pragma once
#include <vector>
#include "base/game/live_match.hpp"
#include "coach/facts/item_prices.hpp"

// How strong the players and their teams are at this moment
namespace tarnivel::coach {

// Of the player's team and of the other one. Who isn't known to be dead counts.
struct LivingPlayers {
    int own = 0, enemy = 0;
};
// Whoever is back within so many seconds counts, too.
LivingPlayers count_living_players(const LiveMatch& match, double back_within = 0);
double back_in(const LiveMatch& match);  // seconds until the player lives

// How strong a player is by his items, kills, creeps and level, and how far the own team is ahead by that. In points,
// not in gold: an item counts 500, whatever it costs.
double player_economy_value(const LivePlayer& player);  // without the level
double player_power_score(const LivePlayer& player);
double team_power_diff(const LiveMatch& match);

// What a player has earned beyond what all get, as far as it can be told. His items leave out what isn't spent yet, his
// score what his kills were worth. In recorded matches the mean of both tells who is ahead by more than 1000 gold in
// 181 cases of 182, his items alone in 174.
double earned_gold(const ItemPrices& prices, const LivePlayer& player);
std::int64_t team_gold_lead(const LiveMatch& match);  // the same of the own team, with towers

// What each of these has gathered so far, in gold where the prices of their items are known
using LivePlayers = std::vector<const LivePlayer*>;
LivePlayers players_of(const LiveMatch& match, Team team);
LivePlayers friends_of_player(const LiveMatch& match);  // without himself
std::vector<double> gathered_strengths(const LivePlayers& players, const LiveMatch& match);
const LivePlayer* strongest_of(const LivePlayers& players, const LiveMatch& match);  // none of nobody

// Whether somebody is still dead when the player could be with him
bool is_away(const LivePlayer& player, const LiveMatch& match);
LivePlayers at_hand(LivePlayers players, const LiveMatch& match);  // those who aren't away; all where nobody is left

bool dies_often(const LivePlayer& player);                      // and gives little for it
bool is_fed(const LivePlayer& player, const LiveMatch& match);  // clearly stronger than players of this match are
// The strongest of these friends with whom to play; who dies often only where all of them do
const LivePlayer* best_company(LivePlayers friends, const LiveMatch& match);

}
