/*
 * Looks up what the tables say of a champion: traits that may depend on the role, tags, and
 * strength in a phase of the game. Each answer is optional, and an empty one means that the table
 * does not say, which differs from false or 0.
 */
#include "base/game/champion_lineup.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(ChampionTraits, DependOnTheRoleWhereThatMatters) {
    struct Case {
        const char *champion, *role, *trait;
        std::optional<bool> expected;
    };
    // Leona has the catch trait as support and not in the top lane, while the global trait of
    // Pantheon holds even without a role. An unknown champion or trait gives no answer instead of
    // false.
    const Case cases[] = {
        {"twistedfate", "top", "global", true},    {"pantheon", "", "global", true},
        {"ahri", "MID", "global", false},          {"leona", "support", "catch", true},
        {"leona", "top", "catch", false},          {"Leona", "SUPPORT", "catch", true},
        {"nobody", "mid", "global", std::nullopt}, {"ahri", "mid", "cooking", std::nullopt},
    };
    for (const Case& c : cases)
        EXPECT_EQ(champion_trait(c.champion, c.role, c.trait), c.expected) << c.champion << c.role << c.trait;
}

TEST(ChampionTags, TheTableSaysWhatItLeavesOpen) {
    struct Case {
        const char *champion, *tag;
        std::optional<bool> expected;
    };
    // Ezreal is mobile neither for certain nor for certain not, so his answer stays empty like
    // that of an unknown champion.
    const Case cases[] = {{"leona", "engage", true},
                          {"garen", "engage", false},
                          {"aatrox", "mobile", false},
                          {"ezreal", "mobile", std::nullopt},
                          {"nobody", "engage", std::nullopt}};
    for (const Case& c : cases)
        EXPECT_EQ(champion_has_tag({.champion = c.champion}, c.tag), c.expected) << c.champion << c.tag;
}

TEST(PhaseStrength, DependsOnTheRoleThatTheGameTells) {
    const auto early = [](const char* champion, MatchRole role) {
        return champion_phase_strength({.role = role, .champion = champion}, 0);
    };
    EXPECT_EQ(early("pantheon", MatchRole::jungle), 1);
    EXPECT_EQ(early("pantheon", MatchRole::support), 1);
    EXPECT_EQ(early("pantheon", MatchRole::top), 0);
    // An unknown role gives Pantheon 0, the same as top, and not the 1 of jungle and support.
    EXPECT_EQ(early("pantheon", MatchRole::unknown), 0);
    EXPECT_EQ(early("aatrox", MatchRole::jungle), std::nullopt);
}

}
}
