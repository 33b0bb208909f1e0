/*
 * Runs the short reminders through a match and checks when one begins, is renewed and ends. at()
 * builds a snapshot with the player alone in it and hands it to run_short_reminders, whose
 * decision stays in state for the next call. The last test needs no state: it looks at the times
 * when a monster's window opens.
 */
#include "coach/notices/short_reminder.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {
namespace {

struct ShortReminder : testing::Test {
    ShortReminderState state;
    bool should_shop = true, is_dead = false;
    Json objective_task;

    bool at(double time, std::string_view role = "MID") {
        const Json player = Json::object({{"riotId", "Me#1"}, {"isDead", is_dead}, {"team", "ORDER"}});
        const Json snapshot =
            Json::object({{"activePlayer", Json::object({{"riotId", "Me#1"}, {"needShop", should_shop}})},
                          {"allPlayers", Json::array({player})},
                          {"gameData", Json::object({{"gameMode", "CLASSIC"}, {"gameTime", time}})}});
        const Json context;
        // A role that is no known label becomes unknown here instead of going to match_role_named.
        const MatchRole own = is_match_role_label(role) ? match_role_named(role) : MatchRole::unknown;
        return run_short_reminders(state, {read_live_match(snapshot), context, own, time, now(time), "7"}, "p1",
                                   objective_task);
    }
    static std::uint64_t now(double time) { return 1'000'000 + static_cast<std::uint64_t>(time * 1000); }
};

TEST_F(ShortReminder, IsOneForEachTimeToShop) {
    at(600);
    EXPECT_EQ(short_reminder_id(state), "7:MID:supply:1:explicit");
    // The test plays the part of the display. The death at 620 then returns true, as there is
    // something on display to take away.
    state.displayed = state.decision;
    EXPECT_FALSE(at(610));
    // The end moves to 30 seconds after the latest look, from 610 to 640, while the id stays.
    EXPECT_EQ(state.decision["expiresAtGameTime"], Json(640.0)) << "renewed while it is a good time";
    EXPECT_EQ(short_reminder_id(state), "7:MID:supply:1:explicit");
    is_dead = true;
    EXPECT_TRUE(at(620)) << "what was on display is over";
    EXPECT_TRUE(state.decision.is_null());
    is_dead = false;
    at(630);
    // The death ended the first opportunity, so the count in the id goes up to 2.
    EXPECT_EQ(short_reminder_id(state), "7:MID:supply:2:explicit");
    at(631, "BOTTOM");
    EXPECT_TRUE(state.decision.is_null());
}

TEST_F(ShortReminder, PreparesForTheMonsterThatATaskIsAbout) {
    should_shop = false;
    objective_task = Json::object({{"boundTaskId", "early_resources"}, {"resourceMode", "chain"}});
    // The dragon is due at 300: 254 is 46 seconds before that and too early, 260 is inside the
    // window.
    at(254);
    EXPECT_TRUE(state.decision.is_null());
    at(260);
    EXPECT_EQ(short_reminder_id(state), "7:MID:p1:resource:dragon:300");
    EXPECT_EQ(state.decision["taskId"], Json("early_resources"));
    EXPECT_EQ(state.decision["expiresAtGameTime"], Json(300.0));
}

TEST_F(ShortReminder, EndsWhenAdviceSaysTheSame) {
    state.decision = Json::object({{"kind", "resource_preparation"},
                                   {"reminderId", "r"},
                                   {"facts", Json::object({{"windowKey", "dragon:900"}})}});
    EXPECT_FALSE(withdraw_short_reminder_for_advice(state, "lane:top"));
    // The advice names the same window, so the reminder's id comes back and the window is marked
    // as used.
    EXPECT_EQ(withdraw_short_reminder_for_advice(state, "advice:dragon:900"), "r");
    EXPECT_TRUE(state.consumed_windows.contains("dragon:900"));
}

TEST(ObjectiveWindow, OpensInTheLast45Seconds) {
    struct Case {
        double time;
        MonsterKills kills;
        std::optional<std::string> window;
    };
    // With four dragons on one side the next takes 360 seconds instead of 300: after a kill at
    // 1500 it is due at 1860, and the window opens at 1815. At 1760 an ordinary dragon, due at
    // 1800, would already show.
    const MonsterKills four{.dragon = 1500, .dragons = {.order = 4}};
    const Case cases[] = {
        {254.9, {}, {}},
        {255, {}, "dragon:300"},
        {300.1, {}, {}},
        {435, {}, "voidgrubs:480"},
        {435, {.grubs = 3}, {}},
        {870, {}, "herald:900"},
        {870, {.dragon = 600, .dragons = {.order = 1}, .heralds = 1}, "dragon:900"},
        {1155, {}, "baron:1200"},
        {1760, four, {}},
        {1815, four, "dragon:1860"},
    };
    for (const Case& c : cases) EXPECT_EQ(next_objective_window(c.time, c.kills), c.window) << c.time;
}

}
}
