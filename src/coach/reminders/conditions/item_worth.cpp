/*
 * Adds a condition to the price of a player's equipment: the sum is given only when the items can
 * all be classified.
 */
#include "coach/reminders/conditions/item_worth.hpp"
#include <algorithm>
#include "coach/facts/item_prices.hpp"

namespace tarnivel::coach {

std::optional<double> player_item_gold(const LivePlayer& player, const Json& evidence) {
    // A single item of unknown kind withholds the sum; an empty list passes.
    const bool is_complete = player.items && std::ranges::all_of(*player.items, [](const LiveItem& item) {
                                 return item.is_consumable.has_value();
                             });
    if (!is_complete) return {};
    const auto gold = player_equipment_gold_value(player, evidence["lcuRuntime"]["gameVersion"]);
    return gold ? std::optional<double>(*gold) : std::nullopt;
}

}
