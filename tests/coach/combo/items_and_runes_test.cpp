/*
 * Checks how items and runes add to a combo's damage, when they strike and how often. fight_with()
 * and fight_with_rune() build the same plain fight of round figures, so that whatever differs from
 * 100 comes from the effect under test. The order of the labels in dealt() shows which action set
 * an effect off.
 */
#include <gmock/gmock.h>
#include "coach/combo/test_fight.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;

// Q deals 100 magic damage; the target has 2000 health and no resistances.
TestFight fight_with(std::initializer_list<int> items, std::string_view combo) {
    TestFight fight("alistar", combo);
    fight.profile(R"({"Q": {"damage": {"type": "magic", "base": 100, "ap": 0, "totalAD": 0, "bonusAD": 0}},
                      "E": {"damage": {"type": "physical", "base": 100, "ap": 0, "totalAD": 0, "bonusAD": 0}}})");
    // Ability power outweighs the bonus attack damage, which decides what an adaptive rune gives.
    // Effects that grow with level are at 7/17 of their way from level 1 to 18.
    fight.items(items).with({.attack_damage = 100, .ability_power = 100, .bonus_attack_damage = 40, .level = 8});
    return fight;
}

TEST(ItemEffects, EachStrikesInItsOwnWay) {
    struct Case {
        std::vector<int> items;
        const char* combo;
        const char* expected;
    };
    // Some amounts follow the target's health: item 3153 deals 0.09 of the 1900 that the attack
    // has left, which is 171, and each of the six burns of 6653 deals a hundredth of 2000. Items
    // 3057 and 3078 together strike once, not twice.
    const Case cases[] = {
        {{3057, 3078}, "Q AA AA", "Q 100, 普攻 100, 三相之力 120, 普攻 100"},
        {{3078}, "Q AA Q AA", "Q 100, 普攻 100, 三相之力 120, 普攻 100"},  // too soon for another, and Q may not repeat
        {{3078}, "Q AA AA E AA", "Q 100, 普攻 100, 三相之力 120, 普攻 100, E 100, 普攻 100, 三相之力 120"},
        {{3100}, "Q AA", "Q 100, 普攻 100, 巫妖之祸 90"},
        {{3508}, "Q AA", "Q 100, 普攻 100, 夺萃之镰 75"},
        {{3115, 3091, 3124}, "AA", "普攻 100, 鬼索的狂暴之刃 30, 纳什之牙 30, 智慧末刃 45"},
        {{3087, 3094}, "AA AA", "普攻 100, 斯塔缇克电刃 60, 疾射火炮 40, 普攻 100"},
        {{6672}, "AA AA AA", "普攻 100, 普攻 100, 普攻 100, 海妖杀手 166.875"},
        {{3145}, "Q E", "Q 100, 海克斯科技发电机 65, E 100"},
        {{6655}, "AA Q", "普攻 100, Q 100, 卢登的回声 160"},
        {{6692}, "Q AA AA", "Q 100, 普攻 100, 星蚀 160, 普攻 100"},
        {{3153}, "AA", "普攻 100, 破败王者之刃 171"},
        {{3748}, "ITEM1 AA AA", "普攻 100, 巨型九头蛇主动 112, 巨型九头蛇裂地 28, 普攻 100, 巨型九头蛇裂地 28"},
        {{3074}, "ITEM1 Q", "贪欲九头蛇 80, Q 100"},
        {{1001, 3146}, "ITEM1", "no result"},  // the player meant the first slot
        {{6653},
         "Q",
         "Q 100, 兰德里灼烧 20, 兰德里灼烧 20, 兰德里灼烧 20, 兰德里灼烧 20, 兰德里灼烧 20, 兰德里灼烧 20"},
    };
    for (const Case& c : cases) {
        TestFight fight = fight_with({}, c.combo);
        Json::Items items;
        // The slot is the place in the list, counted from 0, as size() is read before the item is
        // added. ITEM1 goes by it: with 1001 in the first slot, 3146 in the second isn't used.
        for (const int id : c.items) items.push_back(Json::object({{"itemID", id}, {"slot", items.size()}}));
        fight.attacker.set("items", std::move(items));
        EXPECT_EQ(fight.dealt(), c.expected) << c.combo << " with " << c.items.front();
    }
}

// Each item here is evaluated without its condition and then with it; without it, the combo deals
// only its plain damage.
TEST(ItemEffects, SomeNeedWhatOnlyThePlayerKnows) {
    TestFight heartsteel = fight_with({3084}, "AA");
    EXPECT_EQ(heartsteel.dealt(), "普攻 100");
    EXPECT_EQ(heartsteel.dealt({"charged"}), "普攻 100, 心之钢 238");

    TestFight glaive = fight_with({3179}, "AA AA");
    glaive.own("physicalLethality", 20.0);
    EXPECT_EQ(glaive.dealt(), "普攻 100, 普攻 100");
    EXPECT_EQ(glaive.dealt({"out_of_sight"}), "普攻 100, 黯影阔剑 80, 普攻 100");

    TestFight riftmaker = fight_with({4633}, "Q");
    EXPECT_EQ(riftmaker.dealt(), "Q 100");
    EXPECT_EQ(riftmaker.dealt({"prior_stacks"}), "Q 108");
}

TEST(ItemEffects, WeakTargetsTakeMore) {
    TestFight collector = fight_with({6676}, "Q");
    collector.health = 199;  // 99 are left, less than a twentieth
    EXPECT_EQ(collector.dealt(), "Q 100, 收集者斩杀 99");
    collector.health = 200;
    // Exactly 100 left is a twentieth of 2000, and the execution needs less than that.
    EXPECT_EQ(collector.dealt(), "Q 100");

    TestFight shadowflame = fight_with({4645}, "Q");
    // The limit is two fifths of the maximum, 800 of 2000, and the target has to be below it
    // before the hit.
    shadowflame.health = 799;
    EXPECT_EQ(shadowflame.dealt(), "Q 120");
    shadowflame.health = 800;
    EXPECT_EQ(shadowflame.dealt(), "Q 100");

    TestFight stormsurge = fight_with({4646}, "Q Q AA AA AA AA");
    // The second Q isn't dealt, so it takes all four attacks to reach 500, a quarter of the
    // target's health.
    EXPECT_EQ(stormsurge.dealt(), "Q 100, 普攻 100, 普攻 100, 普攻 100, 普攻 100, 风暴狂涌 135");
}

TEST(ItemEffects, BlackCleaverAndDominiksWearArmorDown) {
    TestFight cleaver = fight_with({3071}, "AA AA");
    cleaver.target.target.armor = 100;
    // The first attack meets the full 100 armor and takes 6 off for the second: 100 * 100 / 194 =
    // 51.5464.
    EXPECT_EQ(cleaver.dealt(), "普攻 50, 普攻 51.5464");
    TestFight dominiks = fight_with({3036}, "AA");
    dominiks.target.target.bonus_health = 750;
    // There is no armor here; the 7.5 more come from the target's 750 bonus health.
    EXPECT_EQ(dominiks.dealt(), "普攻 107.5");
    TestFight steelcaps = fight_with({}, "AA E");
    steelcaps.target.target.has_plated_steelcaps = true;
    // Only the attack is weakened, by a tenth; E is physical, too, but keeps its 100.
    EXPECT_EQ(steelcaps.dealt(), "普攻 90, E 100");
}

// The keystone has to come first in the list. An id of 0 fills the place of a rune that the test
// doesn't need.
TestFight fight_with_rune(int keystone, int other, std::string_view combo) {
    TestFight fight = fight_with({}, combo);
    fight.snapshot.member("activePlayer")
        .member("fullRunes")
        .set("generalRunes", Json::array({Json::object({{"id", keystone}}), Json::object({{"id", other}})}));
    return fight;
}

TEST(Runes, StrikeOnceACombo) {
    // The third hit sets it off, and the attack after that doesn't do so again.
    EXPECT_EQ(fight_with_rune(8112, 0, "Q AA E AA").dealt(), "Q 100, 普攻 100, E 100, 电刑 149, 普攻 100");
    const TestFight scorch = fight_with_rune(0, 8237, "Q AA");
    // The burn is listed right behind the Q that caused it, while its order tells when it takes
    // effect, which is after the attack. At level 8 it deals 20 + 7/17 * 20 = 28.2353.
    const auto combat = scorch.play();
    EXPECT_EQ(scorch.dealt(), "Q 100, 焦灼 28.2353, 普攻 100");
    EXPECT_GT(combat->actions[1].order, combat->actions[2].order);  // it burns a while
}

TEST(Runes, FollowTheTargetsHealth) {
    TestFight coup = fight_with_rune(0, 8014, "Q");
    EXPECT_EQ(coup.dealt(), "Q 100");
    coup.health = 799;
    // Below two fifths of its health the target takes 0.08 more.
    EXPECT_EQ(coup.dealt(), "Q 108");
    TestFight cut = fight_with_rune(0, 8017, "Q");
    EXPECT_EQ(cut.dealt(), "Q 108");
    cut.health = 1200;
    // 1200 is exactly three fifths of 2000, and the rune needs more than that.
    EXPECT_EQ(cut.dealt(), "Q 100");
}

TEST(Runes, ConquerorStrengthensWhatComesNext) {
    // Ability power prevails: two stacks for Q, of 1.8 + 7/17 * 2.2 each
    TestFight conqueror = fight_with_rune(8010, 0, "Q E");
    // E has no base and a ratio of 1, so its damage shows the ability power at that moment: 100 +
    // 2 * 2.706 = 105.412. Q gains nothing from the stacks that it brings itself.
    conqueror.profile(R"({"Q": {"damage": {"type": "magic", "base": 100, "ap": 0, "totalAD": 0, "bonusAD": 0}},
                          "E": {"damage": {"type": "magic", "base": 0, "ap": 1, "totalAD": 0, "bonusAD": 0}}})");
    EXPECT_EQ(conqueror.dealt(), "Q 100, E 105.412");
    EXPECT_THAT(conqueror.play()->left_out, Contains("征服者换算、先前层数及重复技能叠层时序待核验"));
}

}
}
