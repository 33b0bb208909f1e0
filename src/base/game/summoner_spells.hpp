#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// The nine summoner spells: "flash", "teleport", "ignite", "exhaust", "barrier", "heal", "cleanse", "ghost" and
// "smite".
namespace tarnivel {

// The spell as the game tells it, by its names or its id; nothing where it tells neither
std::optional<bool> summoner_spell_matches(const Json& spell, std::string_view key);
std::optional<std::string_view> summoner_spell_key(const Json& spell);

// Whether a player has taken it into the match; nothing while not both of his spells are known
std::optional<bool> player_has_spell(const Json& player, std::string_view key);

std::optional<std::string_view> summoner_spell_label(std::string_view key, bool is_english);

}
