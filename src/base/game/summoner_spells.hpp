#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// The summoner spells: "flash", "teleport", "ignite", "exhaust", "barrier", "heal", "cleanse", "ghost", "smite", and
// "snowball" on the Howling Abyss.
namespace tarnivel {

// By the game's ids. Unknown is one that the game doesn't tell, other one that isn't among these.
enum class SummonerSpell : std::uint8_t {
    unknown = 0,
    cleanse = 1,
    exhaust = 3,
    flash = 4,
    ghost = 6,
    heal = 7,
    smite = 11,
    teleport = 12,
    ignite = 14,
    barrier = 21,
    snowball = 32,
    other = 255
};
SummonerSpell summoner_spell_of(const Json& spell);
SummonerSpell summoner_spell_named(std::string_view key);

// The spell as the game tells it, by its names or its id; nothing where it tells neither
std::optional<bool> summoner_spell_matches(const Json& spell, std::string_view key);
std::optional<std::string_view> summoner_spell_key(const Json& spell);

// Whether a player has taken it into the match; nothing while not both of his spells are known
std::optional<bool> player_has_spell(const Json& player, std::string_view key);

std::optional<std::string_view> summoner_spell_label(std::string_view key, bool is_english);

}
