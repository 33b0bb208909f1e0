#include "coach/facts/item_prices.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/game_patch.hpp"
#include "coach/context/runtime_mechanics.hpp"

namespace tarnivel::coach {

namespace {

std::optional<GamePatch> patch_of(const Json& version) {
    const Json* named = first_member(version, {"gameVersion", "version"});
    const auto patch = game_patch(text_of(named ? *named : version));
    const bool exists = patch && patch->first >= 1 && patch->second >= 1 && patch->second <= 99;
    return exists ? patch : std::nullopt;
}

std::optional<std::int64_t> gold_value(const Json& item) {
    const Json* id = first_member(item, {"itemID", "itemId", "id"});
    const auto text = id ? id->as_text() : std::nullopt;
    const auto number = text ? parse_u64(*text) : id ? id->as_u64() : std::nullopt;
    if (!number) return {};
    if (*number == 0) return 0;
    const std::int64_t count = item.contains("count") ? item["count"].as_i64().value_or(0) : 1;
    const auto price = runtime_mechanics_catalogue()["items"][std::to_string(*number)]["totalGold"].as_i64();
    if (count < 1 || count > 100 || !price) return {};
    return count * *price;
}

std::optional<std::int64_t> gold_value(const Json& player, const Json& game_version, bool takes_consumables) {
    constexpr std::size_t places = 7;  // for a player's items
    const auto patch = patch_of(game_version);
    if (!patch || patch != patch_of(runtime_mechanics_catalogue()["sourceVersion"]) || !player["items"].is_array())
        return {};
    std::int64_t total = 0;
    std::size_t items = 0;
    for (const Json& item : player["items"].items()) {
        if (!takes_consumables && item["consumable"].as_bool() != false) continue;
        const auto value = gold_value(item);
        if (!value || ++items > places) return {};
        total += *value;
    }
    return total;
}

}

std::optional<std::int64_t> player_items_gold_value(const Json& player, const Json& game_version) {
    return gold_value(player, game_version, true);
}

std::optional<std::int64_t> player_equipment_gold_value(const Json& player, const Json& game_version) {
    return gold_value(player, game_version, false);
}

}
