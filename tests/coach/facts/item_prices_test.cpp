/*
 * Makes small price catalogues, spoils them one way at a time and checks which cause the parser
 * reports, then prices players' items with the embedded catalogue. The order inside catalogue()
 * decides which check a case reaches, because the checksum is taken between the two sets of
 * changes.
 */
#include "coach/facts/item_prices.hpp"
#include <gtest/gtest.h>
#include "base/core/hashing.hpp"
#include "base/core/resources.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// A catalogue of patch 16.23 with 100 prices and the changes
std::string catalogue(std::string_view changes = "{}", std::string_view changed_prices = "{}") {
    Json prices = Json::object();
    for (int id = 1; id <= 100; ++id) prices.set(std::to_string(id), id);
    // Changed before the checksum is taken, so a bad price is met with a matching checksum and
    // must be refused for itself.
    prices = changed(std::move(prices), changed_prices);
    Json document = Json::object({{"schemaVersion", "item_price_catalog_v1"},
                                  {"version", "16.23.1"},
                                  {"patch", "16.23"},
                                  {"pricesSha256", sha256_hex(prices.to_text())},
                                  {"prices", prices}});
    // Changes made here come after the checksum, which is how a case can get a wrong one.
    return changed(std::move(document), changes).to_text();
}

std::string outcome(const std::string& document) {
    // The wanted patch is fixed at 16.23; an empty string stands for success.
    const auto parsed = parse_item_price_catalog(document, "16.23");
    return parsed ? "" : parsed.error().cause();
}

TEST(ItemPrices, ACatalogueIsCheckedBeforeItIsUsed) {
    // A missing "available" is fine, but one that is no boolean is invalid. When it is false a
    // known reason is passed on, while an unknown one such as "tired" becomes catalog_unavailable.
    const std::pair<std::string, const char*> cases[] = {
        {catalogue(), ""},
        {catalogue(R"({"available":true})"), ""},
        {catalogue(R"({"available":"no"})"), "invalid_catalog"},
        {catalogue(R"({"available":false})"), "catalog_unavailable"},
        {catalogue(R"({"available":false,"reason":"game_version_unknown"})"), "game_version_unknown"},
        {catalogue(R"({"available":false,"reason":"tired"})"), "catalog_unavailable"},
        {catalogue(R"({"version":"16.22.1"})"), "invalid_catalog"},
        {catalogue(R"({"patch":"16.22"})"), "invalid_catalog"},
        {catalogue(R"({"pricesSha256":"00"})"), "catalog_checksum_mismatch"},
        {catalogue("{}", R"({"0123":1})"), "invalid_catalog"},
        {catalogue("{}", R"({"+123":1})"), "invalid_catalog"},
        {catalogue("{}", R"({"0":1})"), "invalid_catalog"},
        {catalogue("{}", R"({"7":-1})"), "invalid_catalog"},
        {catalogue("{}", R"({"7":1.5})"), "invalid_catalog"},
        {catalogue(R"({"prices":{"1001":300}})"), "invalid_catalog"},
        {"{", "invalid_catalog"},
    };
    for (const auto& [document, expected] : cases) EXPECT_EQ(outcome(document), expected) << document;

    // The same catalogue is also accepted as a plain array, where position replaces the names:
    // here the prices come before their checksum.
    const Json named = parsed(catalogue());
    EXPECT_EQ(outcome(Json::array({named["schemaVersion"], named["version"], named["patch"], named["prices"],
                                   named["pricesSha256"]})
                          .to_text()),
              "");
}

TEST(ItemPrices, TheProgramsOwnServeTheirPatch) {
    const ItemPrices& own = embedded_item_price_catalog();
    ASSERT_TRUE(own);
    EXPECT_EQ(item_price_catalog_for_patch(own->patch), own);
    EXPECT_EQ(item_price_catalog_for_patch("9.1"), nullptr);
}

TEST(ItemPrices, APlayersItemsAreWorthNothingKnownWhenOneIsNot) {
    using Items = std::vector<LiveItem>;
    // The first sum is 3550 for the two lasting items and 150 for three potions, so the 450 listed
    // with 3157 is not what it is valued at. A count of 101, one unknown id or a missing list
    // makes the whole worth unknown, whereas an empty list is worth 0.
    const std::pair<std::optional<Items>, std::optional<std::int64_t>> cases[] = {
        {Items{{.id = 1001, .price = 300}, {.id = 3157, .price = 450}, {.id = 2003, .count = 3, .is_consumable = true}},
         3700},
        {Items{{.id = 1036, .count = 2}}, 700},
        {Items(), 0},
        {Items{{.id = 1001, .count = 101}}, {}},
        {Items{{.id = 999999}, {.id = 1001}}, {}},
        {{}, {}},
    };
    for (const auto& [items, value] : cases)
        EXPECT_EQ(items_worth(embedded_item_price_catalog(), {.items = items}), value);
    // Takes the items of the first case, so that case must stay first.
    const LivePlayer with_potions{.items = cases[0].first};
    EXPECT_EQ(lasting_items_worth(embedded_item_price_catalog(), with_potions), 3550);
}

}
}
