/*
 * Checks the advice to buy an item, which comes when a plan goes from not affordable to
 * affordable. The state keeps the earlier reading, so a false one must precede the true one that
 * is meant to fire. The notice then stays in notice_memory, and later readings decide whether it
 * is still current.
 */
#include "coach/reminders/engine/purchase_advice.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

struct PurchaseAdvice : testing::Test {
    ReminderEngineState state;
    PurchaseAdvice() {
        state.game_id = "7001";
        state.last_role = "MID";
    }
    // The defaults agree with the match and role in the state. The role argument changes only the
    // outer role, not the one in the binding.
    static Json reading(bool can_complete, std::string_view role = "MID", std::string_view name = "Zhonya's Hourglass",
                        int step = 1) {
        return Json::object({{"schemaVersion", "native_build_purchase_context_v1"},
                             {"matchId", "7001"},
                             {"role", role},
                             {"binding", Json::array({step, "MID"})},
                             {"canComplete", can_complete},
                             {"target", Json::object({{"itemId", 3157}, {"name", name}})},
                             {"gameTime", 600}});
    }
    std::string advice(const Json& plan) {
        const auto notice = purchase_advice_notice(state, plan, 1000, true);
        return notice ? std::string(*(*notice)["text"].as_text()) : "";
    }
};

TEST_F(PurchaseAdvice, ComesOnceWhenTheGoldIsEnough) {
    EXPECT_EQ(advice(reading(true)), "") << "it has been enough for who knows how long";
    EXPECT_EQ(advice(reading(false)), "");
    EXPECT_EQ(advice(reading(true)), "Gold covers Zhonya's Hourglass. Consider it on your next shop.");
    EXPECT_EQ(advice(reading(true)), "");
    EXPECT_EQ(advice(reading(false)), "");
    // Gold has dropped and risen again, but the same step isn't announced twice.
    EXPECT_EQ(advice(reading(true)), "") << "the player knows";
}

TEST_F(PurchaseAdvice, HoldsWhileItIsTheNextItem) {
    advice(reading(false));
    advice(reading(true));
    ASSERT_EQ(state.notice_memory.size(), 1u);
    const Json notice = state.notice_memory.begin()->second;
    EXPECT_TRUE(purchase_notice_current(notice, reading(true)));
    EXPECT_FALSE(purchase_notice_current(notice, reading(false)));
    // The item is the same, yet the notice was made for step 1 of the plan.
    EXPECT_FALSE(purchase_notice_current(notice, reading(true, "MID", "Zhonya's Hourglass", 2)));
    // Called for its effect on the state: a reading for another role than last_role clears the
    // notice.
    advice(reading(true, "TOP"));
    EXPECT_TRUE(state.notice_memory.empty()) << "the plan is another player's";
}

TEST_F(PurchaseAdvice, IsNeverTooLong) {
    // Sixty letters make a sentence of 104 characters, against 62 with the usual name.
    const std::string name(60, 'x');
    advice(reading(false));
    EXPECT_EQ(advice(reading(true, "MID", name)), "");
    advice(reading(false));
    // The step and the item are the same as before, so the advice that was too long has used up
    // their turn.
    EXPECT_EQ(advice(reading(true)), "") << "and its moment has passed";
}

}
}
