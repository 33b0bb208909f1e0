#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// Which team is expected to be stronger when: "team_power_context_v1", from the match plan.
namespace tarnivel::coach {

Json build_team_power_context(std::string_view reason);  // for when nothing is known

// The context with the window of this moment as its current one
Json current_team_power_window(const Json& context, double game_time);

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
