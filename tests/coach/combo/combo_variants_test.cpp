/*
 * Checks which combos are offered to a player and in what order. variants() asks for them with a
 * category, an intent in JSON and a wish to do without R, and sequences() keeps only their actions
 * for comparison. Learned ranks, carried items and summoner spells are set on the TestFight
 * beforehand, as they decide which combos remain and how they rank.
 */
#include "coach/combo/combo_variants.hpp"
#include <gmock/gmock.h>
#include "coach/combo/test_fight.hpp"

namespace tarnivel::coach {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::Not;

std::optional<ComboVariants> variants(const TestFight& fight, std::string_view category = "any",
                                      std::string_view intent = "{}", bool without_r = false) {
    const ComboFight of = fight.fight();
    const Json question = parsed(intent);
    return combo_variants({of.own, of.attacker, of.champion, without_r, of.stats, of.target, question, category});
}
std::vector<std::vector<std::string>> sequences(const std::optional<ComboVariants>& found) {
    std::vector<std::vector<std::string>> all;
    // No result becomes an empty list, so it can be compared like any other.
    if (found)
        for (const ComboVariant& variant : found->candidates) all.push_back(variant.actions);
    return all;
}

TEST(ComboVariants, AreThoseThatThePlayerCanUseTheStrongestFirst) {
    TestFight annie("annie", "");
    const auto all = variants(annie);
    ASSERT_TRUE(all);
    ASSERT_EQ(all->candidates.size(), 3);
    EXPECT_EQ(all->candidates[0].source, "demo");
    EXPECT_GT(all->candidates[0].damage, all->candidates[1].damage);
    EXPECT_EQ(all->actions(), actions_of("R Q W AA Q"));

    EXPECT_THAT(sequences(variants(annie, "skills")), ElementsAre(actions_of("Q W R")));
    // A short combo has at most four actions.
    EXPECT_THAT(sequences(variants(annie, "short")), Not(testing::Contains(testing::SizeIs(testing::Gt(4)))));
    EXPECT_THAT(sequences(variants(annie, "any", "{}", true)), Each(Not(testing::Contains("R"))));
    // Three candidates have the indexes 0 to 2, so an offset beyond either end still selects one
    // that exists.
    EXPECT_EQ(variants(annie, "any", R"({"variantOffset": 5})")->selected, 2);
    EXPECT_EQ(variants(annie, "any", R"({"variantOffset": -1})")->selected, 0);

    annie.ranks(1, 1, 0, 0);
    const auto early = variants(annie);
    EXPECT_TRUE(early->unlearned_r_removed);
    // The unlearned R is taken out and the rest kept, so "R Q W AA Q" becomes "Q W AA Q" and "Q W
    // R" becomes "Q W".
    EXPECT_THAT(sequences(early), ElementsAre(actions_of("Q W AA Q"), actions_of("Q W AA"), actions_of("Q W")));
    annie.ranks(1, 0, 0, 0);
    // With Q alone no combo is left, which is no result rather than an empty list.
    EXPECT_FALSE(variants(annie));
}

TEST(ComboVariants, UseTheItemThatThePlayerCarries) {
    TestFight annie("annie", "");
    annie.items({3146});
    EXPECT_THAT(sequences(variants(annie)), Each(testing::Contains("ITEMAUTO")));
    // The item counts towards the limit of four actions, so it takes the place of another.
    EXPECT_THAT(sequences(variants(annie, "short")),
                ElementsAre(actions_of("Q ITEMAUTO W R"), actions_of("Q ITEMAUTO W AA")));
    EXPECT_THAT(sequences(variants(annie, "skills")), ElementsAre(actions_of("Q W R")));
    // His own combo begins with one.
    EXPECT_THAT(sequences(variants(TestFight("akali", ""))), Each(Not(testing::Contains("ITEM1"))));
}

TEST(ComboVariants, AreRankedByTheHealthFromWhichTheyKill) {
    TestFight annie("annie", "");
    annie.attacker.set(
        "summonerSpells",
        parsed(R"({"summonerSpellOne": {"rawDisplayName": "GeneratedTip_SummonerSpell_SummonerDot_DisplayName"},
        "summonerSpellTwo": {"displayName": "Flash"}})"));
    const auto plain = variants(annie, "any", R"({"killLineRequested": true})");
    const auto burning = variants(annie, "any", R"({"killLineRequested": true, "igniteRequested": true})");
    // The kill line stays below the damage by a margin: 1050 damage would kill from 1000 health.
    // Ignite's 475 are added before the division, so the margin covers them as well.
    EXPECT_NEAR(*plain->candidates[0].kill_health, plain->candidates[0].damage / 1.05, 1);
    EXPECT_NEAR(*burning->candidates[0].kill_health, (plain->candidates[0].damage + 475) / 1.05, 1);
    // The request has to be a JSON boolean; the text "true" doesn't count.
    EXPECT_FALSE(variants(annie, "any", R"({"killLineRequested": "true"})")->candidates[0].kill_health);
    EXPECT_EQ(burning->notes()["rankedWithIgnite"], Json(true));
    EXPECT_EQ(burning->notes()["candidates"].size(), 3);

    const auto urgot = variants(TestFight("urgot", ""), "any", R"({"killLineRequested": true})");
    // One side is whether there is a kill line, the other whether the combo has R. As they must
    // differ, his combos have a kill line exactly when they do without R.
    for (const ComboVariant& variant : urgot->candidates)
        EXPECT_NE(variant.kill_health.has_value(), (std::ranges::count(variant.actions, "R") > 0));
}

}
}
