#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

// How strong the players and their teams are at this moment
namespace tarnivel::coach {

// Of the player's team and of the other one
struct LivingPlayers {
    int own = 0, enemy = 0;
};
LivingPlayers count_team_players_by_death(const Json& snapshot, const Json& player);

// How strong a player is by his items, kills, creeps and level, and how far his team is ahead by that
std::optional<std::int64_t> player_creep_score(const Json& player);
std::optional<std::int64_t> player_champion_level(const Json& player);
std::size_t count_player_items(const Json& player);
double player_economy_value(const Json& player);  // without the level
double player_power_score(const Json& player);
double team_power_diff(const Json& snapshot, const Json& player);

}
