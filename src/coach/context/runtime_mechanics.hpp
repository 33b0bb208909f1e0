#pragma once
#include "base/game/live_match.hpp"

// What the running game doesn't say: what kind of item each one is and what it costs, and which resource a champion
// uses.
namespace tarnivel::coach {

// {items: {"3006": {name, kind, totalGold, from, notificationFinal}}, champions: {"ahri": "MANA"}, sourceVersion, …};
// null when the document can't be used.
const Json& runtime_mechanics_catalogue();

const Json& item_catalogue_entry(std::uint64_t item_id);  // null for an item that isn't known

// "MANA", "ENERGY", …, of whatever names the champion
std::optional<std::string_view> champion_resource_type(std::string_view name);

// A player's equipment in figures. `available` only when every item is known.
Json player_item_mechanics(const LivePlayer& player);

}
