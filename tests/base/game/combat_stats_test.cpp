/*
 * Works out the figures behind damage estimates: a target's defenses from its level and items, the
 * player's own penetration, the damage left after resistance, and ignite. Incomplete input yields
 * no figure at all rather than a partial one. The helper turns one player's JSON into a line of
 * text, so a table can compare all the defenses at once.
 */
#include "base/game/combat_stats.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel {
namespace {

std::string defenses_of(std::string_view player) {
    const LiveMatch match = live_match(Json::object({{"allPlayers", Json::array({parsed(player)})}}));
    const auto found = target_defenses(match.players[0]);
    if (!found) return "not known";
    // Base and bonus are written apart because penetration can treat them differently:
    // after_resistance takes a share for each.
    return fmt::format("{:.1f}+{} armor, {:.1f}+{} magic resist, {:.0f} health{}{}", found->armor, found->bonus_armor,
                       found->magic_resist, found->bonus_magic_resist, found->health,
                       found->has_randuins_omen ? ", Randuin's Omen" : "",
                       found->has_plated_steelcaps ? ", Steelcaps" : "");
}

TEST(CombatStats, TheDefensesOfATargetAreThoseOfItsLevelAndItems) {
    // An empty item list means no bonus, whereas a missing list means that the defenses are not
    // known. Item id 0 is passed over, but an unknown or unreadable id spoils the whole result.
    // The level may be written as 18.0, and 19 is out of range.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"championName": "Zed", "level": 1, "items": []})", "32.0+0 armor, 29.0+0 magic resist, 654 health"},
        {R"({"championName": "Zed", "level": 18.0, "items": [{"itemID": 3143}, {"itemID": 3047}]})",
         "111.9+100 armor, 63.8+0 magic resist, 2687 health, Randuin's Omen, Steelcaps"},
        {R"({"championName": "Zed", "level": 1, "items": [{"itemID": 0}, {"itemID": 1029, "count": 12}]})",
         "32.0+135 armor, 29.0+0 magic resist, 654 health"},
        // The Herald's eye is carried for a while, and protects from nothing.
        {R"({"championName": "Zed", "level": 1, "items": [{"itemID": 3513}]})",
         "32.0+0 armor, 29.0+0 magic resist, 654 health"},
        {R"({"championName": "Zed", "level": 1, "items": [{"itemID": 99999}]})", "not known"},
        {R"({"championName": "Zed", "level": 1, "items": [{"itemID": "?"}]})", "not known"},
        {R"({"championName": "Zed", "level": 1})", "not known"},
        {R"({"championName": "Zed", "level": 19, "items": []})", "not known"},
        {R"({"championName": "Nobody", "level": 1, "items": []})", "not known"},
    };
    for (const auto& [player, expected] : cases) EXPECT_EQ(defenses_of(player), expected) << player;
}

TEST(CombatStats, PenetrationIsTheLargerOfFlatAndLethality) {
    // The percentages are the share of the resistance that remains, so 0.7 means that 30 percent
    // is ignored. Flat penetration and lethality are not added up: of 10 and 18, 18 is used.
    const OwnState own = live_match(R"({"activePlayer": {"championStats": {
        "armorPenetrationPercent": 0.7, "bonusArmorPenetrationPercent": 1, "armorPenetrationFlat": 10,
        "physicalLethality": 18, "magicPenetrationPercent": 0, "bonusMagicPenetrationPercent": 1,
        "magicPenetrationFlat": 5}}})")
                             .own;
    ASSERT_TRUE(own.armor_penetration);
    EXPECT_EQ(own.armor_penetration->share, 0.7);
    EXPECT_EQ(own.armor_penetration->flat, 18);
    EXPECT_FALSE(own.magic_penetration) << "no share of the resistance would be left";

    // Of 50 base and 50 bonus resistance 70 percent remains, which is 70, and the flat 18 then
    // leaves 52, hence the division by 152. Taking off the flat part first would give 57.4
    // instead.
    EXPECT_DOUBLE_EQ(after_resistance(100, 50, 50, {0.7, 1, 18}), 100 * 100 / 152.0);
    // Flat penetration stops at zero: 10 less 18 counts as 0, so the damage stays 100.
    EXPECT_DOUBLE_EQ(after_resistance(100, 10, 0, {1, 1, 18}), 100);
    // A resistance already below zero is not lowered further, and -20 raises 100 damage to about
    // 116.7.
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
