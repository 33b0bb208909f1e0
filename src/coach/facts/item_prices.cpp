/*
 * Reads price catalogs, chooses the one for a match's patch and adds up what players carry. A
 * document counts only if its schema, patch, prices and checksum all hold, whether it is carried
 * by the program or fetched by the runtime. item_prices_of takes the carried catalog when its
 * patch fits and otherwise what the runtime has cached; it starts no request itself. The sums give
 * nothing rather than a partial total, so a missing price can't pass for a poor player.
 */
#include "coach/facts/item_prices.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/game/patch_version.hpp"
#include "coach/facts/item_price_refresh.hpp"

namespace tarnivel::coach {

namespace {

// The catalog built from the League client's prices carries the same text, so the two must change
// together.
constexpr std::string_view schema = "item_price_catalog_v1";
constexpr std::size_t fewest_prices = 100, most_prices = 2000;

// Only as the program itself would write it
std::optional<std::uint64_t> item_id_of_key(std::string_view key) {
    // Turning the number back into text refuses forms such as "0123", so two keys can't stand for
    // the same item.
    const auto id = parse_u64(key);
    return id && *id > 0 && std::to_string(*id) == key ? id : std::nullopt;
}

Error unavailable(std::string_view reason) {
    // The reason comes from the document, so only these two are passed on; others become one
    // general cause.
    const bool is_known = one_of(reason, {"game_version_unknown", "catalog_version_mismatch"});
    return Error(std::string(is_known ? reason : "catalog_unavailable"));
}

// It may come as a plain list of its members.
Json named_members(Json catalog) {
    // The order is that of the list's entries and can't be changed freely.
    constexpr const char* names[] = {"schemaVersion", "version", "patch", "prices", "pricesSha256"};
    if (catalog.size() != std::size(names) || !catalog.is_array()) return catalog;
    Json named = Json::object();
    for (std::size_t i = 0; i < std::size(names); ++i) named.set(names[i], std::move(catalog.item(i)));
    return named;
}

std::optional<std::map<std::uint64_t, std::int64_t>> read_prices(const Json& prices) {
    if (!prices.is_object() || prices.size() < fewest_prices || prices.size() > most_prices) return {};
    std::map<std::uint64_t, std::int64_t> found;
    for (const auto& [key, value] : prices.members()) {
        const auto id = item_id_of_key(key);
        const auto price = value.as_i64();
        // One bad entry refuses the whole catalog, since a gap would later look like an item
        // without a price.
        if (!id || !price || *price < 0) return {};
        found.emplace(*id, *price);
    }
    return found;
}

}

std::optional<std::int64_t> ItemPriceCatalog::price_of(std::uint64_t item) const {
    const auto found = prices.find(item);
    return found == prices.end() ? std::nullopt : std::optional(found->second);
}

Result<ItemPriceCatalog> parse_item_price_catalog(std::string_view document, std::string_view patch) {
    auto parsed = parse_json(document);
    if (!parsed) return fail("invalid_catalog");
    const Json catalog = named_members(std::move(*parsed));
    const bool is_catalog = catalog["schemaVersion"].as_text() == schema;
    // Checked before the other fields, so that such a document needs no version or prices to give
    // its reason.
    if (is_catalog && catalog["available"].as_bool() == false)
        return std::unexpected(unavailable(text_of(catalog["reason"])));

    const auto version = catalog["version"].as_text(), checksum = catalog["pricesSha256"].as_text();
    const bool is_available = catalog["available"].is_null() || catalog["available"].as_bool() == true;
    // The patch must fit twice, as the document names it and as it follows from the version.
    if (!is_catalog || !is_available || !version || !checksum || catalog["patch"].as_text() != patch ||
        item_price_game_patch(*version) != patch)
        return fail("invalid_catalog");
    auto prices = read_prices(catalog["prices"]);
    if (!prices) return fail("invalid_catalog");
    // The sum covers the prices as written out again here, not the received bytes, so spacing in
    // the document doesn't matter.
    if (sha256_hex(catalog["prices"].to_text()) != *checksum) return fail("catalog_checksum_mismatch");
    return ItemPriceCatalog{std::string(*version), std::string(patch), std::move(*prices)};
}

const ItemPrices& embedded_item_price_catalog() {
    static const ItemPrices catalog = []() -> ItemPrices {
        const std::string_view document = resource("game/item_prices.json");
        // The carried document is checked against the patch of its own version, as there is no
        // match to compare it with. This runs once, on first use, and a failure stays null for the
        // rest of the run.
        const auto patch = item_price_game_patch(json_resource("game/item_prices.json")["version"]);
        auto parsed = parse_item_price_catalog(document, patch.value_or(""));
        return parsed ? std::make_shared<const ItemPriceCatalog>(std::move(*parsed)) : nullptr;
    }();
    return catalog;
}

// False as well when the carried catalog can't be used, which lets the runtime fetch one even for
// that patch.
bool embedded_price_catalog_matches(std::string_view patch) {
    const ItemPrices& catalog = embedded_item_price_catalog();
    return catalog && catalog->patch == patch;
}

std::optional<std::string> item_price_game_patch(const Json& version) { return game_patch_version({}, version); }

ItemPrices item_price_catalog_for_patch(std::string_view patch) {
    if (embedded_price_catalog_matches(patch)) return embedded_item_price_catalog();
    return item_price_runtime().cached_item_price_catalog(patch);
}

ItemPrices item_prices_of(const LiveMatch& match) {
    const auto patch = played_patch(match);
    return patch ? item_price_catalog_for_patch(*patch) : nullptr;
}

static std::optional<std::int64_t> worth_of(const ItemPrices& prices, const LivePlayer& player, bool is_lasting_only) {
    constexpr std::uint64_t most = 100;  // of one item
    if (!prices || !player.items) return {};
    std::int64_t total = 0;
    for (const LiveItem& item : *player.items) {
        // Skipped before the price is looked up, so a consumable without a price doesn't spoil the
        // lasting worth. An item not known to be one is counted.
        if (is_lasting_only && item.is_consumable == true) continue;
        const auto price = prices->price_of(item.id);
        // The limit on the count keeps a senseless number out of the sum. Three of an item at 50
        // gold add 150.
        if (!price || item.count > most) return {};
        total += static_cast<std::int64_t>(item.count) * *price;
    }
    return total;
}

std::optional<std::int64_t> items_worth(const ItemPrices& prices, const LivePlayer& player) {
    return worth_of(prices, player, false);
}

std::optional<std::int64_t> lasting_items_worth(const ItemPrices& prices, const LivePlayer& player) {
    return worth_of(prices, player, true);
}

static std::optional<std::int64_t> team_worth(const ItemPrices& prices, const LiveMatch& match, Team team,
                                              bool is_lasting_only) {
    std::int64_t total = 0;
    for (const LivePlayer& player : match.of(team)) {
        const auto worth = worth_of(prices, player, is_lasting_only);
        // One player without a known worth leaves the team without one, or it would seem poorer
        // than it is.
        if (!worth) return {};
        total += *worth;
    }
    return total;
}

std::optional<std::int64_t> team_items_worth(const ItemPrices& prices, const LiveMatch& match, Team team) {
    return team_worth(prices, match, team, false);
}

std::optional<std::int64_t> team_items_lead(const ItemPrices& prices, const LiveMatch& match) {
    const auto own = team_worth(prices, match, match.own_team, true),
               enemies = team_worth(prices, match, other_team(match.own_team), true);
    // Own items of 9000 against 10500 give -1500. If either side is unknown, there is no lead at
    // all.
    return own && enemies ? std::optional(*own - *enemies) : std::nullopt;
}

}
