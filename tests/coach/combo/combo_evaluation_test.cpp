/*
 * Checks the damage reckoned for a combo, from single spells with known figures up to every
 * champion in the ability source and ten thousand random fights. A TestFight holds attacker,
 * target, profile and combo; its setters change it in place, and play() or dealt() then evaluates
 * it under the named conditions, so a change has to come before the evaluation it is meant for.
 * play() gives the full result, dealt() a text of labels and amounts. all_champions() feeds the
 * broad tests, and told_damage() works out a total from the source on its own, so that the
 * reckoning isn't compared with itself.
 */
#include "coach/combo/combo_evaluation.hpp"
#include <gmock/gmock.h>
#include <random>
#include <set>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "coach/combo/test_fight.hpp"
#include "coach/combo/written_combos.hpp"
#include "support/disturbed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;

constexpr const char* annie = R"({
    "Q": {"damage": {"type": "magic", "base": [80, 125, 170, 215, 260], "ap": 0.8, "totalAD": 0, "bonusAD": 0}},
    "W": {"damage": {"type": "magic", "base": [70, 110, 150, 190, 230], "ap": 0.8, "totalAD": 0, "bonusAD": 0}},
    "R": {"damage": {"type": "magic", "base": [150, 275, 400], "ap": 0.75, "totalAD": 0, "bonusAD": 0},
          "firstStageOnly": true}})";

TEST(ComboEvaluation, PlainSpellsMeetTheTargetsResistances) {
    TestFight fight("annie", "Q W R AA");
    // Ranks come in the order Q, W, E, R; the stats are attack damage, ability power, bonus attack
    // damage and level.
    fight.profile(annie).ranks(3, 3, 0, 1).with({60, 100, 0, 11});
    fight.target.target.armor = fight.target.target.magic_resist = 50;
    const auto combat = fight.play();
    ASSERT_TRUE(combat);
    EXPECT_NEAR(combat->target->dealt.physical, 40, 1e-9);
    // Q and W at rank 3 and R at rank 1 come to 250 + 230 + 225 = 705, and a resistance of 50 lets
    // 100 / 150 of that through.
    EXPECT_NEAR(combat->target->dealt.magic, 470, 1e-9);
    // The profile covers only the first stage of R, so the rest has to be named as left out.
    EXPECT_THAT(combat->left_out, Contains("R其他效果"));
}

// A chance of a quarter changes nothing by itself; the condition decides. The strike doubles 100
// to 200, item 3031 makes it 230, and Randuin's Omen takes three tenths off again: 230 * 0.7 =
// 161.
TEST(ComboEvaluation, AnAttackIsACriticalStrikeWhereTheScenarioSaysSo) {
    TestFight fight("annie", "AA");
    fight.profile("{}").own("critChance", 0.25);
    EXPECT_EQ(fight.dealt(), "普攻 100");
    EXPECT_EQ(fight.dealt({"critical"}), "普攻 200");
    fight.items({3031});
    EXPECT_EQ(fight.dealt({"critical"}), "普攻 230");
    fight.target.target.has_randuins_omen = true;
    EXPECT_EQ(fight.dealt({"critical"}), "普攻 161");

    // A chance of 1 leaves nothing open, so the strike is critical without the condition. His
    // deals 190 where another's deals 200.
    TestFight yasuo("yasuo", "AA");
    yasuo.own("critChance", 1.0);
    EXPECT_EQ(yasuo.dealt(), "普攻 190");
}

TEST(ComboEvaluation, ZedsMarkBurstsWithAPartOfWhatHeDealt) {
    TestFight zed("zed", "R Q AA");
    zed.ranks(1, 0, 0, 1).with({100, 0, 37, 6});
    // The mark bursts last, with the attack damage and a quarter of what came after R: 100 + 0.25
    // * (187.2 + 100) = 171.8.
    EXPECT_EQ(zed.dealt(), "R 0, Q 187.2, 普攻 100, R印记 171.8");
}

TEST(ComboEvaluation, YonesReturnRepeatsAPartOfWhatHeDealt) {
    TestFight yone("yone", "E Q");
    yone.profile(R"({"E": {"returnDamageRatio": 0.25},
                     "Q": {"damage": {"type": "physical", "base": 100, "ap": 0, "totalAD": 0, "bonusAD": 0}}})");
    const auto combat = yone.play();
    ASSERT_TRUE(combat);
    // No second E brings him back in this combo, yet the return is counted, apart from the
    // physical damage.
    EXPECT_EQ(combat->target->dealt, (DamageParts{100, 0, 25}));
    yone.combo({"E", "Q", "E", "Q"});
    // The second E closes the count: it repeats a quarter of the first Q's 100, and the Q after it
    // adds nothing.
    EXPECT_EQ(yone.dealt(), "Q 100, 永恩E主动回身 25, Q 100");
}

TEST(ComboEvaluation, WhatIsntKnownHasNoFigure) {
    const TestFight fight("locke", "Q");
    const LiveMatch& match = fight.match();
    EXPECT_FALSE(combo_attacker_stats(match.own, match.players[0]));  // nobody knows how he grows
    EXPECT_EQ(fight.dealt(), "no result");
    EXPECT_EQ(TestFight("annie", "").dealt(), "no result");
    // Names of actions are matched by case, and one unknown name leaves the whole combo without a
    // figure.
    EXPECT_EQ(TestFight("annie", "Q aa").dealt(), "no result");

    TestFight other("annie", "Q");
    other.target.magic.reset();
    EXPECT_EQ(other.dealt(), "no result");
    // Penetration has to be back before the next check, or its absence alone would explain why
    // there is no result.
    other.target.magic = Penetration();
    other.health = 2001;  // more than the target can have
    EXPECT_EQ(other.dealt(), "no result");
}

TEST(ComboEvaluation, AMissedSpellCountsAsACastAndDealsNothing) {
    const TestFight fight("annie", "Q");
    ComboScenario scenario = new_combo_scenario(2000);
    // A miss is part of the scenario, hence the direct call of evaluate_combo. The combo still has
    // a result, only one without any action that dealt damage.
    scenario.missed = {true};
    const auto combat = evaluate_combo(fight.fight(), scenario);
    ASSERT_TRUE(combat);
    EXPECT_TRUE(combat->actions.empty());
}

// What the tests over all champions need of an entry in the source: its key in lower case, the
// form in which the tests name champions, and its abilities as they stand there.
struct Champion {
    std::string key;
    Json abilities;
};
std::vector<Champion> all_champions() {
    const Json source = parsed(read_file(test::source_folder() / "resources/sources/abilities.json").value());
    std::vector<Champion> champions;
    for (const auto& [id, champion] : source["champions"].members())
        champions.push_back({ascii_lower(*champion["key"].as_text()), champion["abilities"]});
    return champions;
}

TEST(ComboEvaluation, EveryWrittenComboHasAResult) {
    for (const Champion& champion : all_champions()) {
        if (champion.key == "locke") continue;  // of whom no figure is known
        // The places matter: combos[1] is the one without R, which the check on repeated casts
        // treats differently.
        std::vector<std::vector<std::string>> combos = {reference_combo(champion.key, true),
                                                        reference_combo(champion.key, false)};
        for (const Json& other : other_combos(champion.key).items()) combos.push_back(texts_of(other["actions"]));
        // Two are the reference combos, so each champion needs at least two others.
        EXPECT_GE(combos.size(), 4);
        // This has to be a reference, because the address of combo is compared with that of
        // combos[1] below. A copy would never be equal, and the exception for the combo without R
        // would be lost.
        for (auto& combo : combos) {
            const std::string text = join(combo, " ");
            for (const bool is_players_own : {true, false}) {
                TestFight fight(champion.key, "");
                fight.combo(combo).with({250, 300, 120, 18});
                fight.is_players_own = is_players_own;
                const auto combat = fight.play();
                // This must end the test at once, since the next check reads from combat.
                ASSERT_TRUE(combat && combat->target->dealt.total() > 100) << champion.key << ": " << text;
                const bool is_whole = &combo != &combos[1];  // without R, some can't go on
                EXPECT_TRUE(!is_whole || !join(combat->left_out, " ").contains("重复施放"))
                    << champion.key << ": " << text;
            }
        }
    }
}

// What a part of an ability deals by our source, at the highest rank and level, to a target with all of its health
std::optional<double> told_damage(const Json& part, const AttackerStats& stats, const SelfStats& self, double health) {
    // The keys are the units that the source uses. Bonuses that aren't known count as 0, and
    // nothing is missing from the target's health because it is still full.
    const std::map<std::string_view, double> values = {{"ap", stats.ability_power},
                                                       {"ad", stats.attack_damage},
                                                       {"bonusAd", stats.bonus_attack_damage},
                                                       {"bonusHp", self.bonus_health.value_or(0)},
                                                       {"bonusArmor", self.bonus_armor.value_or(0)},
                                                       {"bonusMagicResist", self.bonus_magic_resist.value_or(0)},
                                                       {"bonusMana", self.bonus_mana.value_or(0)},
                                                       {"targetMaxHp", health},
                                                       {"targetMissingHp", 0}};
    double sum = 0;
    for (const Json& term : part["value"].items()) {
        const Json& numbers = term[0];
        // In a list the last number belongs to the highest rank or level; a single number holds
        // for all of them.
        const auto number = numbers.is_array() ? numbers[numbers.size() - 1].as_f64() : numbers.as_f64();
        const auto unit = split(*term[1].as_text(), '/');
        if (unit[0] == "flat" && unit.size() == 1) {
            sum += *number;
            continue;
        }
        // An unknown unit yields no figure rather than a sum that is too low.
        if (!values.contains(unit[0]) || (unit.size() > 1 && !values.contains(unit[1].substr(4)))) return {};
        // Numbers other than flat ones are percentages: 75 of "ap" with 300 ability power is 225.
        // A second unit, read without its first four characters, scales the term for each 100 of
        // it: 2 of "targetMaxHp" scaled by "ap" is 2 / 100 * 1e6 * 300 / 100 = 60000.
        sum += *number / 100 * values.at(unit[0]) * (unit.size() > 1 ? values.at(unit[1].substr(4)) / 100 : 1);
    }
    return sum;
}

// Where our source tells what a whole spell deals, one cast adds up to it.
TEST(ComboEvaluation, HitsOfASpellAddUpToItsTotal) {
    // Spells whose total is only reached under a condition, with the name of the condition that
    // play() needs for it.
    const std::map<std::string_view, std::string_view> all_hits_with = {
        {"brand R", "r_rebounds"},   {"kaisa Q", "isolated"},      {"swain Q", "swain_five_bolts"},
        {"vayne E", "e_wall"},       {"viktor E", "e_aftershock"}, {"viktor R", "r_six_ticks"},
        {"zac R", "r_full_bounces"}, {"zoe W", "zoe_w_shard"},
    };
    // Spells that aren't compared, since one cast and the total differ for the reason given. Only
    // the keys are looked up; the reasons are for the reader.
    const std::map<std::string_view, std::string_view> others = {
        {"ashe Q", "strengthens attacks"},
        {"briar E", "the total needs a wall"},
        {"chogath E", "strengthens attacks"},
        {"diana R", "the total is that of five champions"},
        {"drmundo W", "only its end is reckoned"},
        {"evelynn Q", "the total is that of four casts and three further hits"},
        {"fizz W", "strengthens attacks"},
        {"gangplank R", "lasts too long"},
        {"gwen R", "the total is that of three casts"},
        {"hwei R", "the total leaves out how it ends"},
        {"jayce W", "a spell of his hammer"},
        {"leblanc Q", "needs another spell"},
        {"leblanc R", "copies another spell"},
        {"lucian R", "the total tells of critical strikes"},
        {"malzahar R", "two totals that add up"},
        {"maokai E", "the total needs a bush"},
        {"nami E", "strengthens attacks"},
        {"nasus R", "counts for two seconds"},
        {"nautilus W", "strengthens attacks"},
        {"nilah R", "the total leaves out how it ends"},
        {"poppy E", "the total needs a wall"},
        {"renekton R", "lasts too long"},
        {"riven Q", "the total is that of three casts"},
        {"rumble E", "the total is that of two casts"},
        {"sejuani W", "grows with health that isn't a bonus"},
        {"sett Q", "strengthens attacks"},
        {"shen Q", "strengthens attacks"},
        {"skarner Q", "the total is that of three attacks"},
        {"syndra W", "the total is that of a stronger form"},
        {"teemo E", "strengthens attacks"},
        {"udyr Q", "the total is that of two attacks"},
        {"viktor Q", "the total includes an attack"},
        {"xerath R", "the total is that of all shots"},
        {"xinzhao Q", "strengthens attacks"},
        {"yunara Q", "strengthens attacks"},
        {"yasuo E", "the total is that of a later cast"},
        {"yunara W", "the total leaves out the first hit"},
        {"zac Q", "grows with health that isn't a bonus"},
    };
    std::set<std::string> compared;
    for (const Champion& champion : all_champions()) {
        for (const Json& ability : champion.abilities.items()) {
            const std::string slot(text_of(ability["slot"])), name = champion.key + " " + slot;
            if (slot == "P" || ability.contains("form") || others.contains(name)) continue;
            TestFight fight(champion.key, "");
            const AttackerStats stats{200, 300, 80, 18};
            // Where the profile ties a spell to the next attack, an attack has to follow it in the
            // combo.
            const bool is_attack = combo_profile(champion.key)[slot]["requiresNextAuto"] == Json(true);
            fight.combo(is_attack ? std::vector<std::string>{slot, "AA"} : std::vector<std::string>{slot}).with(stats);
            // told_damage takes the last number of each list, so the ranks have to be the highest,
            // too: 5 for Q, W and E, and 3 for R. Udyr's R goes to 6, and his Q does where Q is
            // the spell compared.
            fight.ranks(ability["slot"] == Json("Q") && champion.key == "udyr" ? 6 : 5, 5, 5,
                        champion.key == "udyr" ? 6 : 3);
            // With so much health the hits hardly wear the target down, which fits told_damage's
            // assumption that none is missing. The same 1e6 has to be passed there as the maximum.
            fight.target.target.health = 1e6;

            std::vector<double> totals;  // some have one for a stronger form, too
            for (const Json& part : ability["parts"].items()) {
                // Only a plain total counts: not single hits, nor anything that isn't damage or
                // holds just against certain targets.
                if (part["variant"] != Json::array({"total"}) || part["kind"] != Json("damage") ||
                    part.contains("against"))
                    continue;
                const LiveMatch& match = fight.match();
                const SelfStats self = combo_self_stats(match.own, match.players[0], champion.key);
                const auto total = told_damage(part, stats, self, 1e6);
                ASSERT_TRUE(total) << name;
                totals.push_back(*total);
            }
            if (totals.empty()) continue;
            const auto condition = all_hits_with.find(name);
            const auto combat = condition == all_hits_with.end() ? fight.play() : fight.play({condition->second});
            ASSERT_TRUE(combat) << name;
            double dealt = 0;
            // What a passive adds isn't part of the spell's own total.
            for (const CombatAction& action : combat->actions)
                if (!action.label.contains("被动")) dealt += action.dealt->total();
            // One of the totals has to fit, within a hundredth of the damage dealt.
            EXPECT_THAT(totals, Contains(testing::DoubleNear(dealt, 0.01 * dealt))) << name;
            compared.insert(name);
        }
    }
    // Skipping is easy above, so this makes sure that enough spells were really compared.
    EXPECT_GT(compared.size(), 60);
}

// Players, and the game after an update, send what nobody has thought of.
TEST(ComboEvaluation, AnythingMayComeIn) {
    // The fixed seed gives the same fights on each run, so a failure can be repeated. Adding,
    // removing or moving a call of chance() changes the fights that follow.
    std::minstd_rand chance(46);
    const std::vector<Champion> champions = all_champions();
    const std::vector<std::string> actions = {"Q", "W", "E", "R", "AA", "ITEM1", "ITEM3", "ITEMAUTO", "IGNITE"};
    const std::vector<int> items = {3004, 3031, 3036, 3071, 3074, 3078, 3084, 3100, 3124, 3146, 3153,
                                    3179, 3748, 4633, 4645, 4646, 6653, 6655, 6672, 6676, 6692, 6699};
    int with_result = 0;
    for (int run = 0; run < 10000; ++run) {
        const std::string& champion = champions[chance() % champions.size()].key;
        std::vector<std::string> combo(1 + chance() % 12);
        for (std::string& action : combo) action = actions[chance() % actions.size()];
        TestFight fight(champion, "");
        fight.items({items[chance() % items.size()], items[chance() % items.size()], items[chance() % items.size()]});
        fight.combo(combo).own("critChance", 0.25).own("physicalLethality", 20.0);
        Json profile = combo_profile(champion);
        // The steps 2, 3 and 5 mix the cases: runs 0 and 30 have all three inputs disturbed, runs
        // 1 and 7 none.
        if (run % 2 == 0) disturb(profile, chance);
        if (run % 3 == 0) disturb(fight.snapshot, chance);
        if (run % 5 == 0) disturb(fight.attacker, chance);
        fight.profile(profile.to_text()).is_players_own = chance() % 2 == 0;

        // From 0 to 2000, both included, so the target may have no health left at the start.
        ComboScenario scenario = new_combo_scenario(static_cast<double>(chance() % 2001));
        for (std::size_t i = 0; i < condition_count; ++i) scenario.conditions[i] = chance() % 4 == 0;
        scenario.missed = {chance() % 4 == 0, chance() % 4 == 0};
        scenario.reference_parity = chance() % 4 == 0;
        // Averaged critical strikes are only tried together with reference parity.
        scenario.average_crits = scenario.reference_parity && chance() % 2 == 0;
        const auto combat = evaluate_combo(fight.fight(), scenario);
        // No result is a fair answer to such input; the checks below are for the figures that are
        // given.
        if (!combat) continue;
        ++with_result;
        for (const CombatAction& action : combat->actions) {
            const DamageParts dealt = action.dealt.value();
            // The comparisons are false for NaN, and isfinite rules out infinity.
            ASSERT_TRUE(dealt.physical >= 0 && dealt.magic >= 0 && dealt.pure >= 0 && std::isfinite(dealt.total()))
                << champion << ": " << join(combo, " ") << ": " << action.label << " deals " << dealt.total();
        }
    }
    // More than half of the runs need a result, or the checks in the loop would say little.
    EXPECT_GT(with_result, 5000);
}

}
}
