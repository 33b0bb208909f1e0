#include "coach/reminders/conditions/item_worth.hpp"
#include <algorithm>
#include "coach/facts/item_prices.hpp"

namespace tarnivel::coach {

std::optional<double> player_item_gold(const Json& player, const Json& evidence) {
    const bool is_complete = std::ranges::all_of(player["items"].items(), [](const Json& item) {
        return item["consumable"].as_bool() && (item["consumable"].as_bool() == true || item["count"].as_u64());
    });
    if (!is_complete || player["observed"]["items"].as_bool() == false) return {};
    const auto gold = player_equipment_gold_value(player, evidence["lcuRuntime"]["gameVersion"]);
    return gold ? std::optional<double>(*gold) : std::nullopt;
}

}
