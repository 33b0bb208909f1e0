#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "coach/facts/match_roster.hpp"

// When each player's items last changed. That is a sign of a visit to the shop, which the game doesn't tell of anybody.
namespace tarnivel::coach {

struct InventoryChange {
    std::vector<std::uint64_t> item_ids;  // in order
    std::optional<double> changed_at;     // in game seconds; none until a change was seen
};
using InventoryChangeTracker = std::map<std::string, InventoryChange, std::less<>>;  // by the players' keys

// Without continuity nothing is known of before.
void update_inventory_changes(InventoryChangeTracker& tracker, const MatchRoster& roster, double game_time,
                              bool is_continuous);

// {lastChangedAtGameTime, secondsSinceChange, …}, both null where no change was seen
Json inventory_change_json(const InventoryChangeTracker& tracker, std::string_view player_key, double game_time,
                           bool is_observed);

}
