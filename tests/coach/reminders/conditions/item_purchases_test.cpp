/*
 * Checks how purchases are told from what a player holds at one tick and the next, and what the
 * item catalogue knows. evaluate_item_condition keeps the earlier state in a ConditionMemory under
 * a key, so the same memory and key must be used from tick to tick.
 */
#include "coach/reminders/conditions/item_purchases.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/conditions/condition_memory.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using Held = std::optional<std::vector<std::uint64_t>>;  // nothing while one of the items can't be told

// Without ids the items stay unset, which means unknown and differs from an empty list. Only 3157
// has a name containing its number, so the search by name can find no other item.
LivePlayer player_with(const Held& ids) {
    LivePlayer player;
    if (!ids) return player;
    player.items.emplace();
    for (const std::uint64_t id : *ids)
        player.items->push_back({.id = id, .name = id == 3157 ? "Item 3157" : "Something else"});
    return player;
}

TEST(ItemPurchases, AreWhatAPlayerHoldsMoreOfThanBefore) {
    const Held none = std::vector<std::uint64_t>();
    const struct {
        const char* condition;
        std::vector<Held> held;  // from tick to tick
        // The first tick only sets the starting point and is no purchase, even if the item is
        // already there. After that a rising count matters: one 2055 becoming two is a purchase.
        // An unknown tick doesn't wipe the memory, so 3157 after it is still new compared with the
        // empty start. first_legendary answers yes once: 3089 is refused even after everything was
        // sold.
        std::vector<Truth> expected;
    } cases[] = {
        {R"({"itemId":3157})", {{{3157}}, {{3157}}, none, {{3157}}}, {Truth::no, Truth::no, Truth::no, Truth::yes}},
        {R"({"itemId":2055})", {{{2055}}, {{2055, 2055}}, {{2055, 1001}}}, {Truth::no, Truth::yes, Truth::no}},
        {R"({"nameContains":"  315 "})", {none, {{3075}}, {{3075, 3157}}}, {Truth::no, Truth::no, Truth::yes}},
        {R"({"category":"armor"})",
         {none, {{3157}}, {{3157, 3075}}, {{3157, 3075, 3089}}},
         {Truth::no, Truth::yes, Truth::yes, Truth::no}},
        {R"({"category":"first_legendary"})",
         {none, {{1001}}, {{3157}}, {{3157, 3089}}, none, {{3089}}},
         {Truth::no, Truth::no, Truth::yes, Truth::no, Truth::no, Truth::no}},
        {R"({"itemId":3157})", {none, {}, {{3157}}}, {Truth::no, Truth::unknown, Truth::yes}},
        {"{}", {none, {{3157}}}, {Truth::no, Truth::no}},
    };
    for (const auto& c : cases) {
        // Each case starts with an empty memory, as all of them share one key.
        ConditionMemory state;
        for (std::size_t tick = 0; tick < c.held.size(); ++tick) {
            const LivePlayer player = player_with(c.held[tick]);
            const ItemPurchase purchase = evaluate_item_condition(state, "rule:0:Ann", player, parsed(c.condition));
            EXPECT_EQ(purchase.found, c.expected[tick]) << c.condition << " " << tick;
            EXPECT_EQ(purchase.item != nullptr, purchase.found == Truth::yes);
        }
    }
}

TEST(ItemPurchases, NameTheItemThatIsNew) {
    ConditionMemory state;
    // This call is there for its effect on the memory: 3075 is now known, so only 3157 can be new
    // in the next one, although both are armor.
    evaluate_item_condition(state, "key", player_with({{3075}}), parsed(R"({"category":"armor"})"));
    const LivePlayer player = player_with({{3075, 3157}});
    const ItemPurchase purchase = evaluate_item_condition(state, "key", player, parsed(R"({"category":"armor"})"));
    ASSERT_TRUE(purchase.item);
    EXPECT_EQ(purchase.item->id, 3157u);
}

TEST(ItemCatalogue, KnowsItsItems) {
    // The flag chooses English or Chinese. An item without a name in that language gives nothing,
    // just like an unknown id.
    EXPECT_EQ(item_display_name(3157, true), "Zhonya's Hourglass");
    EXPECT_EQ(item_display_name(3157, false), "中娅沙漏");
    EXPECT_EQ(item_display_name(1516, true), std::nullopt);  // known in Chinese alone
    EXPECT_EQ(item_display_name(1, true), std::nullopt);

    const struct {
        const char* category;
        std::vector<int> members, others;
    } cases[] = {{"anti_heal", {3033, 3075, 3076, 3123, 3165, 3916}, {3157}},
                 {"qss", {3139, 3140}, {3111}},
                 {"spellshield", {3102, 3814, 4632}, {3065}},
                 {"stasis", {3157}, {3102}},
                 {"magic_resist", {3102, 3111}, {3140, 3157}},
                 {"armor", {3047, 3157}, {3076, 3102}},
                 {"first_legendary", {3031}, {3006, 3140}},
                 {"boots", {}, {3006}}};
    for (const auto& c : cases) {
        for (int id : c.members) EXPECT_TRUE(category_has_item(c.category, id)) << c.category << " " << id;
        for (int id : c.others) EXPECT_FALSE(category_has_item(c.category, id)) << c.category << " " << id;
    }
    EXPECT_TRUE(category_first_only("first_legendary"));
    EXPECT_FALSE(category_first_only("armor"));
}

}
}
