/*
 * Checks the span from the damage that a combo is sure to deal up to the most it can deal.
 * range_of() puts both totals into one text, or "no result", so that the two ends are compared at
 * once; conditions and steps are read from combo_range() itself.
 */
#include "coach/combo/combo_range.hpp"
#include <gmock/gmock.h>
#include "coach/combo/test_fight.hpp"
#include "coach/combo/written_combos.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;
using testing::Not;

std::string range_of(const TestFight& fight) {
    const auto range = combo_range(fight.fight());
    if (!range) return "no result";
    return fmt::format("{:.6g} to {:.6g}", range->low.total(), range->high.total());
}

TEST(ComboRange, ReachesFromWhatIsSureToTheMost) {
    TestFight attack("alistar", "AA AA");
    attack.own("critChance", 0.25);
    // Neither attack is sure to be a critical strike: 2 * 100 at least, 2 * 200 at most.
    EXPECT_EQ(range_of(attack), "200 to 400");
    EXPECT_EQ(range_of(TestFight("khazix", "Q")), "180 to 378");
    EXPECT_EQ(range_of(TestFight("akali", "R R")), "540 to 960");
    EXPECT_EQ(range_of(TestFight("garen", "R")), "275 to 975");
    EXPECT_EQ(range_of(TestFight("kaisa", "AA")), "no result");
    EXPECT_EQ(range_of(TestFight("drmundo", "AA Q")), "380 to 670");  // 0.3 of what the attack has left

    TestFight zed("zed", "R Q E");  // the mark: 100 and 0.55 of 384 + 170
    // Nothing here hangs on an open condition, so the ends meet.
    EXPECT_EQ(range_of(zed), "958.7 to 958.7");
}

TEST(ComboRange, ShadowflameRaisesOnlyTheMost) {
    TestFight annie("annie", "Q");
    annie.items({4645});
    // The item's fifth depends on the target's health, so only the upper end rises: 260 * 1.2 =
    // 312.
    EXPECT_EQ(range_of(annie), "260 to 312");
    EXPECT_THAT(combo_range(annie.fight())->combat.conditions, Contains("影焰随目标血量变化"));
    TestFight attack("annie", "AA");
    attack.items({4645});
    EXPECT_THAT(combo_range(attack.fight())->combat.conditions, Not(Contains("影焰随目标血量变化")));
}

TEST(ComboRange, ReportsEachAction) {
    TestFight akali("akali", "E AA");
    const auto steps = combo_range(akali.fight())->steps;
    EXPECT_EQ(steps[0]["source"], Json("E"));
    EXPECT_EQ(steps[0]["groupedStages"], Json(true));
    akali.combo({"E", "AA", "E"});
    // With a second E in the combo, the first no longer stands for both stages.
    EXPECT_EQ(combo_range(akali.fight())->steps[0]["groupedStages"], Json(false));
    akali.target.magic.reset();
    EXPECT_EQ(range_of(akali), "no result");
}

}
}
