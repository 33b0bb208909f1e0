#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <vector>
#include "base/game/live_match.hpp"

// When each player's items last changed. That is a sign of a visit to the shop, which the game doesn't tell of anybody.
namespace tarnivel::coach {

struct InventoryChange {
    std::vector<std::uint64_t> item_ids;  // in order
    std::optional<double> changed_at;     // in game seconds; none until a change was seen
};
using InventoryChangeTracker = std::map<std::size_t, InventoryChange>;  // by the players' places

// Without continuity nothing is known of before.
void update_inventory_changes(InventoryChangeTracker& tracker, const LiveMatch& match, bool is_continuous);

// {lastChangedAtGameTime, secondsSinceChange, …}, both null where no change was seen
Json inventory_change_json(const InventoryChangeTracker& tracker, const LivePlayer& player, double game_time,
                           bool is_observed);

}
