/*
 * Looks up the ability haste of an item by its id, split by what it applies to.
 */
#include "base/game/item_haste.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(ItemHaste, TellsWhatAnItemGives) {
    // "all" is present even at 0, while the other kinds appear only where the item has them. Null
    // means an unknown item, which differs from the plain 0 of item 1001.
    const std::pair<int, const char*> cases[] = {{1001, R"({"all":0})"},
                                                 {3158, R"({"all":10,"spell":10})"},
                                                 {3118, R"({"all":15,"ult":20})"},
                                                 {3161, R"({"all":0,"normal":25})"},
                                                 {223158, R"({"all":40,"spell":10})"},
                                                 {0, "null"},
                                                 {999999, "null"}};
    for (const auto& [id, haste] : cases) EXPECT_EQ(item_ability_haste(id).to_text(), haste) << id;
    EXPECT_TRUE(item_haste_catalog_version());
}

}
}
