#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// How long a champion's abilities take to be ready again. Nobody sees whether one was used: these are estimates from
// the game's data, and allow no advice by themselves.
namespace tarnivel::coach {

// The local player's own, as the game tells them by themselves or with him: {"Q": {abilityLevel}, …}
const Json& own_abilities(const Json& snapshot);

std::string_view skill_catalog_version();  // of the game

// {key, id, name, spells: [{slot, name, baseCooldown: by rank, image}]} of the player's champion; null for none.
const Json& skill_champion_key(const Json& player);

// The ids of what a player carries, in order; nothing when they can't be told.
std::optional<std::vector<std::uint64_t>> player_item_ids(const Json& player);

// For each ability the shortest and longest time it can take after its use. The active player is null for everyone
// else; without haste there are no times.
Json estimate_skill_cooldowns(const Json& player, const Json& active_player, const Json& game_data, bool knows_haste);
// Of another player. Haste is known when the match is of the version that the data is of.
Json player_skill_estimates(const Json& player, const Json& game_data, std::optional<std::string_view> patch);

}
