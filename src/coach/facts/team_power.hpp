#pragma once
#include "base/game/live_match.hpp"

// How strong the players and their teams are at this moment
namespace tarnivel::coach {

// Of the player's team and of the other one. Who isn't known to be dead counts.
struct LivingPlayers {
    int own = 0, enemy = 0;
};
LivingPlayers count_living_players(const LiveMatch& match);

// How strong a player is by his items, kills, creeps and level, and how far the own team is ahead by that. In points,
// not in gold: an item counts 500, whatever it costs.
double player_economy_value(const LivePlayer& player);  // without the level
double player_power_score(const LivePlayer& player);
double team_power_diff(const LiveMatch& match);

}
