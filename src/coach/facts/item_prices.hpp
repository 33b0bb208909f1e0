#pragma once
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

// What a player's items are worth in gold. Prices change with the game's versions, so there is nothing for another
// version than the one they are known for, nor when the price of a single item isn't known.
namespace tarnivel::coach {

std::optional<std::int64_t> player_items_gold_value(const Json& player, const Json& game_version);
// Without what is used up
std::optional<std::int64_t> player_equipment_gold_value(const Json& player, const Json& game_version);

}
