#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "coach/reminders/conditions/truth.hpp"

// The nine summoner spells: "flash", "teleport", "ignite", "exhaust", "barrier", "heal", "cleanse", "ghost" and
// "smite".
namespace tarnivel::coach {

// The spell as the game tells it, by its names or its id
Truth summoner_spell_matches(const Json& spell, std::string_view key);
std::optional<std::string_view> summoner_spell_key(const Json& spell);

std::optional<std::string_view> summoner_spell_label(std::string_view key, bool is_english);

}
