#include "base/game/champion_lineup.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(ChampionTraits, DependOnTheRoleWhereThatMatters) {
    struct Case {
        const char *champion, *role, *trait;
        std::optional<bool> expected;
    };
    const Case cases[] = {
        {"twistedfate", "top", "global", true},    {"pantheon", "", "global", true},
        {"ahri", "MID", "global", false},          {"leona", "support", "catch", true},
        {"leona", "top", "catch", false},          {"Leona", "SUPPORT", "catch", true},
        {"nobody", "mid", "global", std::nullopt}, {"ahri", "mid", "cooking", std::nullopt},
    };
    for (const Case& c : cases)
        EXPECT_EQ(champion_trait(c.champion, c.role, c.trait), c.expected) << c.champion << c.role << c.trait;
}

TEST(PhaseStrength, DependsOnTheRoleThatTheGameTells) {
    const auto early = [](const char* player) { return champion_phase_strength(parsed(player), 0); };
    EXPECT_EQ(early(R"({"championName": "Pantheon", "position": "JUNGLE"})"), 1);
    EXPECT_EQ(early(R"({"championName": "Pantheon", "position": "", "role": "UTILITY"})"), 1);
    EXPECT_EQ(early(R"({"championName": "Pantheon", "position": "TOP"})"), 0);
    EXPECT_EQ(early(R"({"championName": "Pantheon", "position": "NONE"})"), 0);
    EXPECT_EQ(early(R"({"championName": "Aatrox", "position": "JUNGLE"})"), std::nullopt);
}

}
}
