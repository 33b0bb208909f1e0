#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/result.hpp"
#include "base/game/live_match.hpp"

// What a player's items are worth in gold. Prices change with the game's versions, so there is nothing for a version
// whose prices aren't known, nor when the price of a single item isn't.
namespace tarnivel::coach {

struct ItemPriceCatalog {
    std::string version, patch;                    // "16.15.1", "16.15"
    std::map<std::uint64_t, std::int64_t> prices;  // in gold, by the items' ids
};
using ItemPrices = std::shared_ptr<const ItemPriceCatalog>;

// Fails with "invalid_catalog" or "catalog_checksum_mismatch"; with "catalog_unavailable", "game_version_unknown" or
// "catalog_version_mismatch" when the document says that there are none.
Result<ItemPriceCatalog> parse_item_price_catalog(std::string_view document, std::string_view patch);

// Those that the program carries; none when they can't be used.
const ItemPrices& embedded_item_price_catalog();
bool embedded_price_catalog_matches(std::string_view patch);

std::optional<std::string> item_price_game_patch(const Json& version);
ItemPrices item_price_catalog_for_patch(std::string_view patch);

std::optional<std::int64_t> player_items_value(const ItemPriceCatalog& catalog, const LivePlayer& player);
std::optional<std::int64_t> player_items_gold_value(const LivePlayer& player, const Json& game_version);
// Without what is used up
std::optional<std::int64_t> player_equipment_gold_value(const LivePlayer& player, const Json& game_version);

// By the price tags that the game puts on them; nothing when one of them has none
std::optional<double> tagged_items_value(const LivePlayer& player);

}
