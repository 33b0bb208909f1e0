/*
 * Plays short combos of single champions through TestFight and compares the labelled damage of
 * every hit in order. The tables cover marks, returning spells and damage that grows with missing
 * health; the other tests cover spin counts and combos that get no figure or only a partial one.
 */
#include "coach/combo/assassins/assassins.hpp"
#include <gmock/gmock.h>
#include "coach/combo/test_fight.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;

// With the shipped figures, at the highest ranks, without ability power or bonus attack damage
TEST(Assassins, PlayByTheirOwnRules) {
    struct Case {
        const char* champion;
        const char* combo;
        const char* expected;
        double health = 20000;  // of 20000
    };
    // Zed's passive needs the target below half: at 9999 it adds a tenth of 20000, so 100 becomes
    // 2100, and the next attack is plain again. Garen's R adds 3500 to its 275 when 10000 health
    // is missing.
    const Case cases[] = {
        {"zed", "W R Q", "W 0, R 0, Q 528, R印记 390.4"},
        {"zed", "AA", "普攻 100"},
        {"zed", "AA AA", "普攻 2100, 普攻 100", 9999},  // his passive, once
        {"akali", "E AA E", "E1 135, 普攻 282, E2 315"},
        {"akali", "E", "E 450"},
        {"akali", "R R", "R 330, R二段 219.9"},
        {"akali", "R R", "R 330, R二段 630", 6000},
        {"talon", "W Q AA", "W 270, Q 217.5, 泰隆被动流血 280, 普攻 100"},
        {"talon", "R AA", "R 180, 普攻 100, R返回 180"},
        {"leblanc", "E Q R", "E 130, Q 165, Q印记 165, R 210, 乐芙兰锁链触发RQ印记 420, 乐芙兰E二段 240"},
        {"leblanc", "R Q", "Q 165"},
        {"leblanc", "W W Q", "W 235, W返回 0, Q 165"},
        {"khazix", "Q", "Q 180"},
        {"garen", "R", "R 275"},
        {"garen", "R", "R 3775", 10000},
    };
    for (const Case& c : cases) {
        TestFight fight(c.champion, c.combo);
        fight.target.target.health = 20000;
        fight.health = c.health;
        EXPECT_EQ(fight.dealt(), c.expected) << c.champion << ": " << c.combo;
    }
}

TEST(Assassins, GarenSpinsWithHisAttackSpeed) {
    // Attack speed 1.25 is 100% above 0.625 and brings four more spins, one for every 25%. At 3.0
    // it is 380%, fifteen whole steps, hence 22. The same rule would give 35 at 5.0, but the count
    // stops at 25.
    const std::pair<double, int> cases[] = {{0.625, 7}, {1.25, 11}, {3.0, 22}, {5.0, 25}};
    for (const auto& [speed, spins] : cases) {
        TestFight garen("garen", "E");
        garen.own("attackSpeed", speed);
        const auto combat = garen.play();
        ASSERT_TRUE(combat);
        EXPECT_EQ(combat->actions.size(), spins) << speed;
        EXPECT_EQ(combat->weakening.armor, 0.75);
    }
    // A cast after E cuts the spinning short, so R is already the second action.
    TestFight garen("garen", "E R");
    EXPECT_EQ(garen.play()->actions[1].label, "R");  // after a single spin
    EXPECT_EQ(TestFight("garen", "Q AA").dealt(), "Q强化普攻 300");
}

TEST(Assassins, SomeCombosHaveNoFigure) {
    TestFight zed("zed", "AA AA W");
    zed.is_players_own = false;
    EXPECT_EQ(zed.dealt(), "no result");
    EXPECT_EQ(TestFight("zed", "Q SMITE").dealt(), "no result");
    // Without a rank R is left out with a note, and the rest of the combo still counts.
    TestFight unlearned("zed", "Q R E");
    unlearned.ranks(1, 0, 1, 0);
    EXPECT_EQ(unlearned.dealt(), "Q 80, E 70");
    EXPECT_THAT(unlearned.play()->left_out, Contains("R未学习"));
}

}
}
