#include "base/game/combat_stats.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

Json parse(std::string_view text) { return parse_json(text).value(); }

std::string defenses_of(std::string_view player) {
    const auto found = target_defenses(parse(player));
    if (!found) return "not known";
    return fmt::format("{:.1f}+{} armor, {:.1f}+{} magic resist, {:.0f} health{}{}", found->armor, found->bonus_armor,
                       found->magic_resist, found->bonus_magic_resist, found->health,
                       found->has_randuins_omen ? ", Randuin's Omen" : "",
                       found->has_plated_steelcaps ? ", Steelcaps" : "");
}

TEST(CombatStats, TheDefensesOfATargetAreThoseOfItsLevelAndItems) {
    const std::pair<const char*, const char*> cases[] = {
        {R"({"championName": "Zed", "level": 1, "items": []})", "32.0+0 armor, 29.0+0 magic resist, 654 health"},
        {R"({"championName": "Zed", "level": 18.0, "items": [{"itemID": 3143}, {"itemID": 3047, "count": 0}]})",
         "111.9+100 armor, 63.8+0 magic resist, 2687 health, Randuin's Omen, Steelcaps"},
        {R"({"championName": "Zed", "level": 1, "items": [{"itemID": 0}, {"itemID": 1029, "count": 12}]})",
         "32.0+135 armor, 29.0+0 magic resist, 654 health"},
        // The Herald's eye is carried for a while, and protects from nothing.
        {R"({"championName": "Zed", "level": 1, "items": [{"itemID": 3513}]})",
         "32.0+0 armor, 29.0+0 magic resist, 654 health"},
        {R"({"championName": "Zed", "level": 1, "items": [{"itemID": 99999}]})", "not known"},
        {R"({"championName": "Zed", "level": 1, "items": [{"itemID": "3143"}]})", "not known"},
        {R"({"championName": "Zed", "level": 1})", "not known"},
        {R"({"championName": "Zed", "level": 19, "items": []})", "not known"},
        {R"({"championName": "Nobody", "level": 1, "items": []})", "not known"},
    };
    for (const auto& [player, expected] : cases) EXPECT_EQ(defenses_of(player), expected) << player;
}

TEST(CombatStats, PenetrationIsTheLargerOfFlatAndLethality) {
    const Json stats = parse(R"({"armorPenetrationPercent": 0.7, "bonusArmorPenetrationPercent": 1,
        "armorPenetrationFlat": 10, "physicalLethality": 18, "magicPenetrationPercent": 0,
        "bonusMagicPenetrationPercent": 1, "magicPenetrationFlat": 5})");
    const auto armor = penetration_of(stats, Resistance::armor);
    ASSERT_TRUE(armor);
    EXPECT_EQ(armor->share, 0.7);
    EXPECT_EQ(armor->flat, 18);
    EXPECT_FALSE(penetration_of(stats, Resistance::magic));  // no share of the resistance would be left

    EXPECT_DOUBLE_EQ(after_resistance(100, 50, 50, {0.7, 1, 18}), 100 * 100 / 152.0);
    EXPECT_DOUBLE_EQ(after_resistance(100, 10, 0, {1, 1, 18}), 100);
    EXPECT_DOUBLE_EQ(after_resistance(100, -20, 0, {1, 1, 18}), 100 * (2 - 100 / 120.0));
}

TEST(CombatStats, IgniteGrowsWithTheLevel) {
    EXPECT_EQ(ignite_damage(1), 70);
    EXPECT_EQ(ignite_damage(18), 475);
    EXPECT_FALSE(ignite_damage(0));
    EXPECT_FALSE(ignite_damage(19));
}

}
}
