#pragma once
#include <optional>
#include <string_view>
#include "base/game/live_match.hpp"

// How long a champion's abilities take to be ready again. Nobody sees whether one was used: these are estimates from
// the game's data, and allow no advice by themselves.
namespace tarnivel::coach {

// On the Howling Abyss summoner spells are ready again sooner.
inline constexpr int abyss_spell_haste = 70;

std::string_view skill_catalog_version();  // of the game
bool are_skills_of(std::optional<std::string_view> patch);

// {key, id, name, spells: [{slot, name, baseCooldown: by rank, image}]} of a champion by any of its names; null for
// none
const Json& skills_of_champion(std::string_view champion);

// For each ability the shortest and longest time it can take after its use. Of the local player the game tells ranks
// and haste. Where the haste that items and runes give isn't known for the match's version, there are no times.
Json estimate_skill_cooldowns(const LivePlayer& player, const LiveMatch& match, bool knows_haste);

}
