/*
 * Checks what goes into a combo's kill line and the search for it: text keys that set conditions,
 * the casts of a slot that count as missed, and the highest health at which the combo kills.
 * find_kill_line asks a function for the damage at a given health and compares it with that health
 * times a margin.
 */
#include "coach/combo/scenario.hpp"
#include <gmock/gmock.h>
#include "coach/combo/scenario_analysis.hpp"
#include "coach/combo/test_fight.hpp"

namespace tarnivel::coach {
namespace {

using Status = KillLine::Status;

TEST(ComboScenario, KeysSetTheirConditions) {
    ComboScenario scenario = new_combo_scenario(1000);
    apply_scenario_condition(scenario, "nonsense");
    EXPECT_TRUE(scenario.conditions.none());
    apply_scenario_condition(scenario, "q_evolved_isolated");
    EXPECT_TRUE(scenario.has(Condition::isolated) && scenario.has(Condition::q_evolved));
    apply_scenario_condition(scenario, "sett_w_full_grit");
    EXPECT_TRUE(scenario.has(Condition::sett_w_center) && scenario.has(Condition::sett_w_full_grit));
    apply_scenario_condition(scenario, "jayce_full_aura");
    EXPECT_TRUE(scenario.has(Condition::jayce_full_aura));
    // Two keys set two conditions each and one sets one, so the count of 5 also shows that
    // "nonsense" left nothing behind.
    EXPECT_EQ(scenario.conditions.count(), 5);
}

TEST(ComboScenario, TheFirstCastOfAkalisRAlwaysHits) {
    const std::vector<std::string> actions = {"R", "Q", "R", "AA"};
    // The list runs parallel to the actions: for Akali only the R at index 2 is missed, not the
    // one at index 0.
    EXPECT_EQ(slot_missed_list(actions, "R", "akali"), (std::vector<bool>{false, false, true, false}));
    EXPECT_EQ(slot_missed_list(actions, "R", "zed"), (std::vector<bool>{true, false, true, false}));
}

// Each of Lucian's many shots is less than the margin that a kill has to have.
TEST(KillLine, CountsWhatFliesAfterTheKillingShot) {
    TestFight lucian("lucian", "R");
    lucian.ranks(3, 1, 1, 1).with({0, 100, 30, 9});
    const auto found = analyze_combo(lucian.fight(), false);
    ASSERT_TRUE(found);
    // If the damage ended at the killing shot, the surplus would stay below the 5 percent that a
    // kill needs.
    EXPECT_NEAR(found->kill_line.health, found->total / 1.05, 1);
}

TEST(KillLine, IsTheHighestHealthBelowWhichAllIsAKill) {
    const auto steady = [](double damage) { return [=](double) { return std::optional(damage); }; };
    const KillLine all = find_kill_line(1000, 1.05, steady(1050));
    // 1050 / 1.05 is exactly the whole range of 1000, hence the ratio of 1.
    EXPECT_EQ(std::tuple(all.health, all.ratio, all.status), std::tuple(1000, 1, Status::found));
    EXPECT_NEAR(find_kill_line(1000, 1.05, steady(525)).health, 500, 0.01);
    // 10 damage covers about 9.5 of 1000 health, which is too low to count as a line.
    EXPECT_EQ(find_kill_line(1000, 1.05, steady(10)).status, Status::none);

    // Kills below 260 and again above 760, with a gap between; the line has to stop at the lower
    // edge and say that it isn't the only one.
    const auto kills_again = [](double health) { return std::optional(health < 260 || health > 760 ? 2000.0 : 0.0); };
    const KillLine line = find_kill_line(1000, 1.05, kills_again);
    EXPECT_EQ(line.status, Status::not_alone);
    EXPECT_NEAR(line.health, 260, 0.01);

    for (const auto& [range, margin] : {std::pair(0.0, 1.05), std::pair(-1.0, 1.05), std::pair(1000.0, 0.0)})
        EXPECT_EQ(find_kill_line(range, margin, steady(1)).status, Status::invalid);
    EXPECT_EQ(find_kill_line(1000, 1, [](double) { return std::optional<double>(); }).status, Status::invalid);
}

TEST(KillLine, ASecondSearchReckonsNothingAgain) {
    int runs = 0;
    ScenarioDamage damage([&](double) {
        ++runs;
        return std::optional(5000.0);
    });
    // std::ref hands over the object itself, so the damages it remembers are still there for the
    // second search.
    find_kill_line(1000, 1.05, std::ref(damage));
    find_kill_line(1000, 1.05, [&](double health) { return std::optional(*damage(health) + 70); });
    // The second search asks for the same healths, and its added 70 lies outside the remembered
    // function.
    EXPECT_EQ(runs, 40);
}

}
}
