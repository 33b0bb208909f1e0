/*
 * Checks the champions' special rules against invented profiles with round numbers, so that each
 * expected figure can be worked out by hand. A table row goes through dealt_in: profile_of expands
 * the short damage text, the conditions are put into the scenario, evaluate_combo plays the combo,
 * and the hits are joined into one text in their order. The later tests use TestFight directly,
 * because they change stats or read the notes on what was adjusted, assumed or left out. A plain
 * attack deals 100 in the tables.
 */
#include "coach/combo/champion_mechanics.hpp"
#include <gmock/gmock.h>
#include "coach/combo/test_fight.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;
using testing::Not;

// Profiles say a spell's damage as "magic 100".
Json profile_of(std::string_view text) {
    Json profile = parsed(text);
    // The loop walks this second value while profile is being changed, so the members are not
    // altered under the iteration.
    const Json names = profile;
    for (const auto& [slot, record] : names.members()) {
        const auto damage = record["damage"].as_text();
        // Slots without a damage text, such as Vayne's W with only silver bolt figures, stay as
        // they are.
        if (!damage) continue;
        const auto words = split(*damage, ' ');
        // All scaling is zero, so "magic 100" deals 100 whatever the attacker's stats are, and
        // other figures in the slot stand out in the result.
        profile.member(slot).set("damage", Json::object({{"type", words[0]},
                                                         {"base", parse_f64(words[1]).value()},
                                                         {"ap", 0},
                                                         {"totalAD", 0},
                                                         {"bonusAD", 0}}));
    }
    return profile;
}

// The conditions are scenario keys such as max_distance. The health is what the target has when
// the combo begins, so a row with 800 starts with 1200 missing.
struct Case {
    const char* champion;
    const char* profile;
    const char* combo;
    std::vector<std::string_view> conditions;
    const char* expected;
    double health = 2000;  // of 2000
};

std::string dealt_in(const Case& c) {
    TestFight fight(c.champion, c.combo);
    fight.profile(profile_of(c.profile).to_text());
    ComboScenario scenario = new_combo_scenario(c.health);
    // Conditions change an existing scenario, so they have to be applied before the combo is
    // evaluated.
    for (const std::string_view key : c.conditions) apply_scenario_condition(scenario, key);
    const auto combat = evaluate_combo(fight.fight(), scenario);
    // No result is a valid expectation: some profiles lack what a rule needs, and then no partial
    // figure may appear.
    if (!combat) return "no result";
    std::string text;
    // Five significant digits keep the expectations short: 206.666 reads 206.67.
    for (const CombatAction& action : combat->actions)
        text += fmt::format("{}{} {:.5g}", text.empty() ? "" : ", ", action.label, action.dealt->total());
    return text;
}

TEST(ChampionMechanics, SpellsAreAdmittedByTheirCasts) {
    // Spells that are not admitted vanish from the text. Alistar gets one Q, while Annie and
    // Orianna may repeat theirs. Leona's Q uses up the next attack and shows 150, the attack's 100
    // plus 50; with no attack after it, it is dropped, just as Singed's E is without one before
    // it. Zoe's two casts make one hit, written once or twice. Ahri's fourth R exceeds the recast
    // limit of 3. Thresh's second Q is dropped when it follows the first directly, but counts
    // after an attack.
    const Case cases[] = {
        {"annie", R"({"Q": {"damage": "magic 100"}})", "Q Q", {}, "Q 100, Q 100"},
        {"orianna", R"({"Q": {"damage": "magic 100"}})", "Q Q", {}, "Q 100, Q 100"},
        {"alistar", R"({"Q": {"damage": "magic 100"}})", "Q Q", {}, "Q 100"},
        {"alistar", R"({"W": {"damage": "magic 100", "castNumber": 2}})", "W W", {}, "W 100"},
        {"leona",
         R"({"Q": {"damage": "magic 50", "requiresNextAuto": true, "bonusDamageOnAuto": true}})",
         "Q AA AA",
         {},
         "Q 150, 普攻 100"},
        {"leona", R"({"Q": {"damage": "magic 50", "requiresNextAuto": true}})", "AA Q", {}, "普攻 100"},
        {"singed", R"({"E": {"damage": "magic 50", "requiresPriorAuto": true}})", "E AA", {}, "普攻 100"},
        {"zoe", R"({"Q": {"damage": "magic 50", "castNumber": 2, "levelPart": [2, 50]}})", "Q", {}, "Q 100"},
        {"zoe", R"({"Q": {"damage": "magic 50", "castNumber": 2, "levelPart": [2, 50]}})", "Q Q", {}, "Q 100"},
        {"ahri", R"({"R": {"damage": "magic 10", "recastLimit": 3}})", "R R R R", {}, "R 10, R 10, R 10"},
        {"thresh", R"({"Q": {"damage": "magic 10"}})", "Q Q AA Q", {}, "Q 10, 普攻 100, Q 10"},
    };
    for (const Case& c : cases) EXPECT_EQ(dealt_in(c), c.expected) << c.champion << ": " << c.combo;
}

TEST(ChampionMechanics, DamageMayFollowTheTargetsHealth) {
    // Jinx deals 10 plus a quarter of the 1200 missing, 310; at full distance the 10 becomes 100.
    // Fiddlesticks takes a tenth of current health, but 100 is raised to the minimum of 120.
    // Veigar's bonus grows gradually and is short of double at 60% missing, while Evelynn's is a
    // step: full at 500 health, none at 700. Riven's first R deals nothing. Her second, with 40%
    // missing of the 75% needed for the maximum, adds 0.4 / 0.75 of the 200 between 100 and 300.
    const Case cases[] = {
        {"jinx",
         R"({"R": {"damage": "physical 10", "maximumTravelDamage": 100, "targetMissingHealthRatio": 0.25}})",
         "R",
         {},
         "R 310",
         800},
        {"jinx",
         R"({"R": {"damage": "physical 10", "maximumTravelDamage": 100, "targetMissingHealthRatio": 0.25}})",
         "R",
         {"max_distance"},
         "R 400",
         800},
        {"fiddlesticks",
         R"({"Q": {"damage": "magic 0", "targetCurrentHealthRatio": 0.1, "minimumVariableDamage": 120}})",
         "Q",
         {},
         "Q 200"},
        {"fiddlesticks",
         R"({"Q": {"damage": "magic 0", "targetCurrentHealthRatio": 0.1, "minimumVariableDamage": 120}})",
         "Q",
         {},
         "Q 120",
         1000},
        {"veigar", R"({"R": {"damage": "magic 100", "conditionalHighMultiplier": 2}})", "R", {}, "R 190", 800},
        {"evelynn", R"({"R": {"damage": "magic 100", "conditionalHighMultiplier": 2.4}})", "R", {}, "R 240", 500},
        {"evelynn", R"({"R": {"damage": "magic 100", "conditionalHighMultiplier": 2.4}})", "R", {}, "R 100", 700},
        {"riven",
         R"({"R": {"damage": "physical 100", "selfAttackDamageAmp": 0.25, "maxDamage": 300,
                            "missingHealthForMax": 0.75}})",
         "R R",
         {},
         "R 206.67",
         1200},
    };
    for (const Case& c : cases) EXPECT_EQ(dealt_in(c), c.expected) << c.champion;
}

TEST(ChampionMechanics, SpellsLandInSeveralHits) {
    // Kennen's hits grow by a tenth of the first, from 10 to 15. Jayce's 400 are spread over four
    // full ticks, and only the two base ticks are counted. Zac's later bounces deal half, and
    // Master Yi gets only his first hit when no condition says more. Ahri's following flames deal
    // 0.4 of 50, but a ratio of 1.2 is not accepted and leaves just the first.
    const Case cases[] = {
        {"morgana",
         R"({"W": {"damage": "magic 20", "hitCount": 9, "tickSeconds": 0.5, "missingHealthScale": 0}})",
         "W",
         {},
         "no result"},
        {"katarina", R"({"R": {"damage": "magic 20", "hitCount": 14}})", "R", {}, "no result"},
        {"kennen",
         R"({"R": {"damage": "magic 10", "hitCount": 6, "perHitAmplification": 0.1}})",
         "R",
         {},
         "凯南R第1段 10, 凯南R第2段 11, 凯南R第3段 12, 凯南R第4段 13, 凯南R第5段 14, 凯南R第6段 15"},
        {"jayce",
         R"({"WHammer": {"damage": "magic 400", "baseTicks": 2, "fullTicks": 4, "auraSeconds": 4}})",
         "R W",
         {},
         "杰斯锤W持续伤害 100, 杰斯锤W持续伤害 100"},
        {"zac",
         R"({"R": {"damage": "magic 100", "hitCount": 4, "subsequentMultiplier": 0.5}})",
         "R",
         {"r_full_bounces"},
         "扎克R第1跳 100, 扎克R第2跳 50, 扎克R第3跳 50, 扎克R第4跳 50"},
        {"masteryi",
         R"({"Q": {"damage": "physical 100", "hitCount": 4, "subsequentMultiplier": 0.25}})",
         "Q",
         {},
         "Q第1段 100"},
        {"ahri",
         R"({"Q": {"damage": "magic 50", "returnSameDamageAsTrue": true},
                     "W": {"damage": "magic 50", "subsequentFoxFireRatio": 0.4}})",
         "Q W",
         {},
         "Q 50, Q回程 50, W 50, W第2团 20, W第3团 20"},
        {"ahri", R"({"W": {"damage": "magic 50", "subsequentFoxFireRatio": 1.2}})", "W", {}, "W 50"},
        {"anivia",
         R"({"Q": {"damage": "magic 50", "explosionDamage": 60}, "E": {"damage": "magic 10", "chilledMultiplier": 2}})",
         "E Q E",
         {},
         "E 10, Q 50, 艾尼维亚Q爆炸 60, E 20"},
        {"anivia", R"({"Q": {"damage": "magic 50", "explosionDamage": 60}})", "Q Q", {}, "Q 50, 艾尼维亚Q爆炸 60"},
        {"vex", R"({"R": {"damage": "magic 50", "recastDamage": 60}})", "R R R", {}, "R 50, 薇古丝R二段 60"},
    };
    // Order matters for Anivia: E deals 10 before Q has chilled the target and 20 afterwards. Her
    // second Q adds no hit of its own, and Vex's third R is dropped, since two casts already make
    // up the whole spell.
    for (const Case& c : cases) EXPECT_EQ(dealt_in(c), c.expected) << c.champion << ": " << c.combo;
}

TEST(ChampionMechanics, AttacksCarryMarksAndStacks) {
    // Extra damage is listed right after the attack that sets it off. Vayne's third hit adds a
    // tenth of 2000, and the fourth attack starts a new count. Orianna's 50 gains a fifth of
    // itself per stack, 60 and 70, then stays at two stacks. Master Yi's fifth entry is half an
    // attack after the fourth hit. Sett's right fist comes second, or first under its condition.
    // Vi's third hit adds 8% of 2000, 160.
    const Case cases[] = {
        {"vayne",
         R"({"W": {"silverBoltsMaxHealthRatio": 0.1, "silverBoltsMinimum": 100}})",
         "AA AA AA AA",
         {},
         "普攻 100, 普攻 100, 普攻 100, 薇恩银弩 200, 普攻 100"},
        {"vayne", R"({"W": {}})", "AA AA AA", {}, "普攻 100, 普攻 100, 普攻 100"},
        {"orianna",
         R"({"P": {"baseByLevel": [10, 50], "apRatio": 0.15, "perStackMultiplier": 0.2, "maximumStacks": 2}})",
         "AA AA AA AA",
         {},
         "普攻 100, 发条被动 50, 普攻 100, 发条被动 60, 普攻 100, 发条被动 70, 普攻 100, 发条被动 70"},
        {"masteryi",
         R"({"P": {"extraAttackTotalADRatio": 0.5}})",
         "AA AA AA AA AA",
         {},
         "普攻 100, 普攻 100, 普攻 100, 普攻 100, 剑圣被动二连 50, 普攻 100"},
        {"sett",
         R"({"P": {"rightBaseByLevel": [5, 90], "rightBonusADRatio": 0.5}})",
         "AA AA AA",
         {},
         "普攻 100, 普攻 100, 瑟提右拳附伤 90, 普攻 100"},
        {"sett",
         R"({"P": {"rightBaseByLevel": [5, 90], "rightBonusADRatio": 0.5}})",
         "AA AA",
         {"sett_right_first"},
         "普攻 100, 瑟提右拳附伤 90, 普攻 100"},
        {"vi",
         R"({"W": {"maxHealthPercent": 8, "bonusADCoefficient": 0.035, "armorReduction": 0.2}})",
         "AA AA AA AA",
         {},
         "普攻 100, 普攻 100, 普攻 100, 蔚W三环 160, 普攻 100"},
        {"fizz",
         R"({"W": {"bleedDamage": 10, "onAttackDamage": 50, "ongoingAttackDamage": 20}})",
         "W AA AA",
         {},
         "普攻 100, 菲兹W强化 50, 普攻 100, 菲兹W持续附伤 20, 菲兹W流血 10"},
        {"kassadin",
         R"({"W": {"onAttackDamage": 50, "passiveAttackDamage": 20}})",
         "W AA AA",
         {},
         "普攻 100, 卡萨丁W强化 50, 普攻 100, 卡萨丁W被动 20"},
        {"chogath",
         R"({"E": {"onNextAttacks": 3, "onAttackDamage": 10, "targetMaxHealthRatio": 0.01}})",
         "E AA AA AA AA",
         {},
         "普攻 100, 科加斯E尖刺 30, 普攻 100, 科加斯E尖刺 30, 普攻 100, 科加斯E尖刺 30, 普攻 100"},
        {"chogath", R"({"E": {"onNextAttacks": 2}})", "E AA", {}, "no result"},
        {"twistedfate", R"({"W": {"cards": {"gold": 150, "red": 130}}})", "W AA AA", {}, "卡牌W选牌普攻 150, 普攻 100"},
        {"twistedfate", R"({"W": {"cards": {"gold": 150, "red": 130}}})", "W AA", {"red_card"}, "卡牌W选牌普攻 130"},
        {"fiora",
         R"({"E": {"secondAttackFactor": 2}})",
         "E AA AA AA",
         {},
         "菲奥娜E首下 100, 菲奥娜E二下暴击 200, 普攻 100"},
        {"blitzcrank",
         R"({"E": {"damage": "physical 100", "bonusDamageOnAuto": true}})",
         "E AA AA",
         {},
         "机器人E强化普攻 200, 普攻 100"},
        {"lucian",
         R"({"Q": {"damage": "physical 10"}, "P": {"totalADRatioByLevel": [0.5, 0.6]}})",
         "Q AA AA",
         {},
         "Q 10, 普攻 100, 卢锡安被动第二发 60, 普攻 100"},
        {"kaisa",
         R"({"P": {"baseByLevel": [4, 30], "perStackByLevel": [1, 8], "apRatio": 0.12, "perStackApRatio": 0.03,
                            "missingHealthRatio": 0.15, "missingHealthAPRatio": 0.0006}})",
         "AA AA",
         {},
         "普攻 100, 卡莎等离子普攻附伤 30, 普攻 100, 卡莎等离子普攻附伤 38"},
    };
    // Cho'Gath adds 10 plus 1% of 2000 for three attacks, and gives no result when the damage
    // figures are missing. Some spells replace the attack instead of adding to it: the gold card's
    // 150 stands alone, and Fiora's second strike is 200 in one entry. Fizz's bleeding is added
    // once at the end. Kai'Sa's second attack meets one stack, so 30 becomes 38.
    for (const Case& c : cases) EXPECT_EQ(dealt_in(c), c.expected) << c.champion << ": " << c.combo;
}

TEST(ChampionMechanics, StacksStrengthenSpells) {
    // Aatrox's casts grow by a quarter of the base before the sweet spot factor: 125 times 1.7 is
    // 212.5, and a fourth cast is dropped. With prior stacks Hecarim and Kassadin start at their
    // caps and stay there: 109, and 120 plus four times 50, which is 320. Vladimir's third Q is
    // the strong one, unless the condition makes the first strong and moves the next to the
    // fourth. Illaoi's 0.1% of 2000 is only 2, so the minimum of 20 applies.
    const Case cases[] = {
        {"aatrox",
         R"({"Q": {"damage": "physical 100", "recastStep": 0.25, "sweetSpotMultiplier": 1.7}})",
         "Q Q Q Q",
         {},
         "Q 170, Q 212.5, Q 255"},
        {"hecarim",
         R"({"Q": {"damage": "physical 100", "maxStacks": 3, "perStackRatio": 0.03}})",
         "Q Q Q",
         {},
         "Q 100, Q 103, Q 106"},
        {"hecarim",
         R"({"Q": {"damage": "physical 100", "maxStacks": 3, "perStackRatio": 0.03}})",
         "Q Q",
         {"q_prior_stacks"},
         "Q 109, Q 109"},
        {"kassadin",
         R"({"R": {"damage": "magic 100", "baseMaxManaRatio": 0.02, "perStackDamage": 40,
                               "perStackMaxManaRatio": 0.01}})",
         "R R",
         {},
         "R 120, R 170"},
        {"kassadin",
         R"({"R": {"damage": "magic 100", "baseMaxManaRatio": 0.02, "perStackDamage": 40,
                               "perStackMaxManaRatio": 0.01}})",
         "R R",
         {"r_prior_stacks"},
         "R 320, R 320"},
        {"vladimir",
         R"({"Q": {"damage": "magic 10", "empoweredMultiplier": 2}})",
         "Q Q Q Q",
         {},
         "Q 10, Q 10, Q 20, Q 10"},
        {"vladimir",
         R"({"Q": {"damage": "magic 10", "empoweredMultiplier": 2}})",
         "Q Q Q Q",
         {"vladimir_empowered_q"},
         "Q 20, Q 10, Q 10, Q 20"},
        {"illaoi",
         R"({"W": {"damage": "physical 0", "targetMaxHealthRatio": 0.001, "targetMaxHealthTotalADRatio": 0,
                             "minimum": 20}})",
         "W",
         {},
         "W 20"},
        {"pyke",
         R"({"P": {"thresholdLevelPart": [250, 550], "thresholdBonusADRatio": 0.8, "thresholdLethalityRatio": 1.5},
                     "R": {"damage": "physical 0", "nonExecuteRatio": 0.5}})",
         "R AA",
         {},
         "普攻 100",
         549},
        {"pyke",
         R"({"P": {"thresholdLevelPart": [250, 550], "thresholdBonusADRatio": 0.8, "thresholdLethalityRatio": 1.5},
                     "R": {"damage": "physical 0", "nonExecuteRatio": 0.5}})",
         "R AA",
         {},
         "R 275, 普攻 100",
         550},
        {"darius",
         R"({"R": {"damage": "true 100", "perBleedStackBonus": 0.2, "conditionalHighMultiplier": 2},
                       "P": {"bleedBaseByLevel": [13, 30], "bleedBonusADRatio": 0.3}})",
         "AA AA R",
         {},
         "普攻 100, 普攻 100, R 140, 德莱厄斯流血 90"},
        {"darius",
         R"({"R": {"damage": "true 100", "perBleedStackBonus": 0.2}, "P": {"bleedBaseByLevel": [13, 30],
                       "bleedBonusADRatio": 0.3}})",
         "R",
         {"prior_stacks"},
         "R 200, 德莱厄斯流血 150"},
        {"brand",
         R"({"Q": {"damage": "magic 10"}, "W": {"damage": "magic 10", "ablazeMultiplier": 1.5},
                      "E": {"damage": "magic 10"}, "P": {"burnMaxHealthRatio": 0.02, "explosionBaseByLevel": [0.08, 0.12],
                      "explosionApRatio": 0.0002}})",
         "Q W E",
         {},
         "Q 10, W 15, E 10, 布兰德被动爆炸 240, 布兰德被动灼烧 40"},
        {"nasus", R"({"E": {"damage": "magic 50", "dotSeconds": 4}})", "E", {}, "no result"},
        {"leesin",
         R"({"Q": {"damage": "physical 100", "recastDamage": 100, "recastMissingHealthScale": 1}})",
         "Q Q",
         {},
         "Q 100, Q 150",
         1100},
    };
    // Pyke's threshold is 550: at 549 the R leaves no damage entry, at 550 it deals half, 275.
    // Darius's two attacks give two stacks, so R deals 140 and itself adds a third for the
    // bleeding, 3 times 30. Brand's W gets its 1.5 because Q has set the target ablaze, and the
    // third spell brings an explosion of 12% of 2000. Lee Sin's first Q leaves 1000 of 2000, so
    // the recast is raised by half.
    for (const Case& c : cases) EXPECT_EQ(dealt_in(c), c.expected) << c.champion << ": " << c.combo;
}

TEST(ChampionMechanics, WhatWeakensTheTargetCountsFromTheNextHitOn) {
    TestFight evelynn("evelynn", "W AA Q");
    evelynn.profile(
        profile_of(R"({"W": {"magicResistReduction": 0.5}, "Q": {"damage": "magic 100", "markHits": 3}})").to_text());
    // At 100 magic resist a spell of 100 deals 50. Once W halves the resist to 50, it deals 100 /
    // 1.5, or 66.6667.
    evelynn.target.target.magic_resist = 100;
    EXPECT_EQ(evelynn.dealt(), "普攻 100, Q 66.6667");
    EXPECT_THAT(evelynn.play()->adjusted, Contains(std::pair<std::string_view, double>("W减抗后目标魔抗", 50)));
    // Here Q is the hit that triggers the mark, so it still meets the full resist and deals 50.
    evelynn.combo({"W", "Q", "AA"});
    EXPECT_EQ(evelynn.dealt(), "Q 50, 普攻 100");
    // Nothing follows W, so the mark is never triggered and a note says so.
    evelynn.combo({"AA", "W"});
    EXPECT_THAT(evelynn.play()->left_out, Contains("W需要后续普攻或技能引爆"));
}

TEST(ChampionMechanics, TheFirstConditionTellsOfAatroxsPassive) {
    TestFight aatrox("aatrox", "Q R AA");
    EXPECT_EQ(aatrox.play()->conditions.front(), "R增攻、Q剑锋、被动就绪");
    // The first condition depends on the combo: without Q and R, only the passive is mentioned.
    aatrox.combo({"AA"});
    EXPECT_EQ(aatrox.play()->conditions.front(), "被动就绪");
}

TEST(ChampionMechanics, CaitlynsSixthShotIsAHeadshot) {
    TestFight caitlyn("caitlyn", "AA AA AA AA AA AA");
    caitlyn.own("critChance", 0.5).items({3031}).with({100, 0, 0, 13});
    // Only the end of the text is compared, which ties the extra entry of 132 to the sixth attack.
    EXPECT_TRUE(caitlyn.dealt().ends_with("普攻 100, 凯特琳被动爆头 132")) << caitlyn.dealt();
}

TEST(ChampionMechanics, EmpoweredStrikesOfPantheonAreOnlyReckonedWithoutCriticalStrikes) {
    // The five attacks come first so that W is the empowered one; in the label, its strikes are an
    // extra entry beside the attack.
    TestFight pantheon("pantheon", "AA AA AA AA AA W AA");
    EXPECT_TRUE(pantheon.dealt().ends_with("潘森强化W三连附伤 65")) << pantheon.dealt();
    // With a chance to crit the extra figure is left out altogether and a note takes its place, so
    // the total never includes a guess.
    pantheon.own("critChance", 0.25);
    EXPECT_FALSE(pantheon.dealt().contains("潘森强化W三连附伤"));
    EXPECT_THAT(pantheon.play()->left_out, Contains("潘森强化W三连暴击交互未计"));
}

TEST(ChampionMechanics, AChampionWithoutRulesOnlyHasTheGeneralNotes) {
    const TestFight fight("annie", "Q W AA");
    // The whole list is compared in its order, so a champion's own note slipping in here would
    // fail the test.
    EXPECT_THAT(fight.play()->left_out,
                testing::ElementsAre("英雄被动和特殊普攻", "未计算的装备与符文效果", "目标状态及双抗变化"));
}

}
}
