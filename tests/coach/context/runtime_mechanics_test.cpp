/*
 * Checks the champion resource catalogue and the figures derived from a player's items. Each
 * inventory is wrapped in a one-player match, so item parsing is tested along with the sums. One
 * unknown item makes the totals unavailable, and an inventory nobody saw is kept apart from one
 * seen to be empty.
 */
#include "coach/context/runtime_mechanics.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

std::string figures(std::string_view items) {
    const LiveMatch match = live_match(R"({"allPlayers": [{"items": )" + std::string(items) + "}]}");
    Json mechanics = player_item_mechanics(match.players[0]);
    // These fields are dropped so that the expected texts below show just the ids and sums that
    // vary from case to case.
    for (const char* same : {"currentMatchAuthority", "inventoryObserved", "sourceVersion"}) mechanics.erase(same);
    return mechanics.to_text();
}

TEST(RuntimeMechanics, TheCatalogueKnowsEveryChampionByIdAndKey) {
    const Json& champions = runtime_mechanics_catalogue()["champions"];
    // Champions are filed by name and by number, as ahri and 103 show, so 344 entries stand for
    // 172 champions. The bound is a minimum, so a larger catalogue still passes.
    EXPECT_GE(champions.size(), 344u);
    EXPECT_EQ(champions["ahri"], Json("MANA"));
    EXPECT_EQ(champions["103"], Json("MANA"));
    EXPECT_EQ(champions["zed"], Json("ENERGY"));
    EXPECT_EQ(champions["garen"], Json("NONE"));
}

TEST(RuntimeMechanics, AddsUpWhatAPlayerCarries) {
    struct Case {
        const char *items, *expected;
    };
    // The count multiplies the price but not the id: 3 x 450 + 300 gives 1650 with 1055 listed
    // once. Ids come out sorted, and the text "+2501" is read as a number. Two entries of the same
    // unknown id stay double in itemIds but are named once in unknownIds, and both totals turn
    // null so that no partial sum is reported.
    const Case cases[] = {
        {R"([{"itemID": 1055, "count": 3}, {"itemID": 1001}, {"itemID": 3340}])",
         R"({"available":true,"completedCount":0,"equipmentChangeIds":[1001,1055],"itemIds":[1001,1055,3340],"nominalValue":1650,"unknownIds":[]})"},
        {R"([{"itemID": 3031}, {"itemId": "+2501"}])",
         R"({"available":true,"completedCount":2,"equipmentChangeIds":[2501,3031],"itemIds":[2501,3031],"nominalValue":6800,"unknownIds":[]})"},
        // What players get without buying it: a support's second quest item, Muramana, a biscuit, boots from a rune
        {R"([{"itemID": 3867}, {"itemID": 3042}, {"itemID": 2010}, {"itemID": 2422}])",
         R"({"available":true,"completedCount":1,"equipmentChangeIds":[2422,3042,3867],"itemIds":[2010,2422,3042,3867],"nominalValue":3600,"unknownIds":[]})"},
        {R"([{"itemID": 999999}, {"itemID": 999999}, {"itemID": 1001}])",
         R"({"available":false,"completedCount":null,"equipmentChangeIds":[1001,999999,999999],"itemIds":[1001,999999,999999],"nominalValue":null,"unknownIds":[999999]})"},
    };
    for (const Case& c : cases) EXPECT_EQ(figures(c.items), c.expected) << c.items;
}

TEST(RuntimeMechanics, NoInventoryIsNotAnEmptyOne) {
    const Json unseen = player_item_mechanics({});
    EXPECT_EQ(unseen["inventoryObserved"], Json(false));
    EXPECT_EQ(unseen["available"], Json(false));
    // An engaged but empty vector means the items were looked at and there were none, so the
    // figures are available.
    EXPECT_EQ(player_item_mechanics({.items = std::vector<LiveItem>()})["available"], Json(true));
}

}
}
