/*
 * Checks how an opponent's combat stats are put together from champion, level, items and runes,
 * how a spell order becomes ranks, and how critical strike chance turns into attack damage. An
 * input that can't be used gives an empty optional, while a smaller gap only leaves a note.
 * convert_crits changes the attacker in place, so its tests keep the damage from before the call
 * and compare.
 */
#include "coach/combo/opponent_attacker.hpp"
#include <gmock/gmock.h>

namespace tarnivel::coach {
namespace {

using testing::Contains;
using Ranks = std::array<std::uint64_t, 4>;

TEST(OpponentAttacker, HasTheStatsOfItsLevelItemsAndShards) {
    const std::vector<std::uint64_t> items = {3031, 3036}, runes = {5008, 5005, 5011, 8299, 99};
    const auto darius = opponent_attacker(
        {.champion = "Darius", .level = 1, .items = items, .runes = runes, .ranks = Ranks{0, 0, 3, 0}});
    ASSERT_TRUE(darius);
    // The two shares multiply to 0.455; adding their reductions of 0.3 and 0.35 would give 0.35.
    EXPECT_NEAR(darius->own.armor_penetration->share, 0.7 * 0.65, 1e-9);
    EXPECT_NEAR(*darius->own.attack_damage, 64 + darius->bonus_attack_damage, 1e-9);
    EXPECT_EQ(darius->own.crit_chance, 0.5);
    EXPECT_EQ(darius->own.ability_power, 0);
    EXPECT_EQ(darius->own.resource_type, "Mana");
    EXPECT_THAT(darius->notes, Contains("rune:8299:effect"));
    // A rune that isn't known costs only a note, whereas the unknown item 99999 below costs the
    // whole result.
    EXPECT_THAT(darius->notes, Contains("rune:99:unknown"));

    const std::vector<std::uint64_t> unknown = {99999};
    EXPECT_FALSE(opponent_attacker({.champion = "darius", .level = 1, .items = unknown}));
    EXPECT_FALSE(opponent_attacker({.champion = "darius", .level = 19}));
    EXPECT_FALSE(opponent_attacker({.champion = "locke", .level = 1}));
    const auto without_runes = opponent_attacker({.champion = "darius", .level = 9});
    EXPECT_THAT(without_runes->notes, Contains("champion:innate_penetration_rank"));
    EXPECT_FALSE(without_runes->own.rune_ids) << "they aren't known";
}

TEST(OpponentAttacker, SpellsAreLearnedInTheirOrder) {
    // In the order Q, W, E, R, the ranks add up to the level: 5 + 1 + 2 + 1 = 9.
    EXPECT_EQ(ranks_at_level("QEW", 9), (Ranks{5, 1, 2, 1}));
    EXPECT_EQ(ranks_at_level("QEW", 18), (Ranks{5, 5, 5, 3}));
    EXPECT_EQ(ranks_at_level("QEW", 2), (Ranks{1, 0, 1, 0}));
    EXPECT_FALSE(ranks_at_level("QQW", 9));
    EXPECT_FALSE(ranks_at_level("", 9));
}

TEST(OpponentAttacker, CriticalStrikesTurnIntoAttackDamageOnce) {
    const std::vector<std::uint64_t> items = {3031, 3036, 3046};
    auto yasuo = opponent_attacker({.champion = "yasuo", .level = 11, .items = items});
    const double before = *yasuo->own.attack_damage;
    EXPECT_TRUE(convert_crits(*yasuo, "Yasuo", 11));
    EXPECT_NEAR(*yasuo->own.attack_damage, before + 25, 1e-9);
    EXPECT_EQ(yasuo->own.crit_chance, 1);
    // The second call has to report false and leave the damage alone, or a caller that converts
    // twice would count the bonus twice.
    EXPECT_FALSE(convert_crits(*yasuo, "Yasuo", 11));
    EXPECT_NEAR(*yasuo->own.attack_damage, before + 25, 1e-9);

    auto jhin = opponent_attacker({.champion = "jhin", .level = 18});
    const double own = *jhin->own.attack_damage;
    EXPECT_TRUE(convert_crits(*jhin, "jhin", 18));
    // Without items the gain can't come from their critical strikes: 100 attack damage would
    // become 144.
    EXPECT_NEAR(*jhin->own.attack_damage, own * 1.44, 1e-9);
    EXPECT_NEAR(*jhin->own.attack_speed, 0.625, 1e-9);
}

}
}
