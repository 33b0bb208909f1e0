#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/result.hpp"
#include "base/game/live_match.hpp"

// What players' items are worth in gold. Prices change with the game's versions, so there is nothing for a version
// whose prices aren't known. The price that the game itself puts on an item is only what its last step costs.
namespace tarnivel::coach {

struct ItemPriceCatalog {
    std::string version, patch;                    // "16.15.1", "16.15"
    std::map<std::uint64_t, std::int64_t> prices;  // in gold, by the items' ids
    std::optional<std::int64_t> price_of(std::uint64_t item) const;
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

ItemPrices item_prices_of(const LiveMatch& match);  // none where they aren't known

// The whole price of all that a player carries. Nothing without prices, and when one of his items has none.
std::optional<std::int64_t> items_worth(const ItemPrices& prices, const LivePlayer& player);
// The same without what is used up, as reminders count
std::optional<std::int64_t> lasting_items_worth(const ItemPrices& prices, const LivePlayer& player);
std::optional<std::int64_t> team_items_worth(const ItemPrices& prices, const LiveMatch& match, Team team);
// How much more the own team's lasting items are worth than the enemies'
std::optional<std::int64_t> team_items_lead(const ItemPrices& prices, const LiveMatch& match);

}
