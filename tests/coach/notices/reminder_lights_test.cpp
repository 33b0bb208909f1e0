/*
 * Follows coloured lights from the notice or the state of the lane that lights them to the updates
 * sent out. The lights are put into a ReminderLightState; evaluate_reminder_light holds them
 * against the moment and the current call and returns what has changed, which summary() turns into
 * a line of text. An empty line therefore means that nothing changed or that there is nothing to
 * show.
 */
#include "coach/notices/reminder_lights.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// The light is empty, so the green and the word Gank expected below follow from the call.
const Json gank_notice = parsed(R"({"ruleId": "r1", "gameId": "7", "role": "JUNGLE", "observedAtMs": 1000, "light": {},
                                    "jungleCall": {"call": "gank", "lane": "top", "objective": null, "instance": "a",
                                                   "observedAtMs": 1000, "eventId": "e1"}})");

std::string summary(const std::vector<Json>& updates) {
    std::string text;
    for (const Json& update : updates)
        text += fmt::format("{}{} {}; ", update["clear"].as_bool() == true ? "clear " : "",
                            update["color"].as_text().value_or("?"), update["label"].as_text().value_or("?"));
    return text;
}

TEST(ReminderLights, AJunglersLightHoldsAsLongAsItsCall) {
    ReminderLightState state;
    const LightMoment moment{.game_id = "7", .role = "JUNGLE", .enabled = true, .now_ms = 1500};
    // The notice is for a jungler, so a player in the middle gets no light from it.
    reminder_light_from_rule(state, "MID", gank_notice, true, 1500);
    EXPECT_TRUE(state.lights.empty());
    reminder_light_from_rule(state, "JUNGLE", gank_notice, true, 1500);
    EXPECT_EQ(summary(evaluate_reminder_light(state, moment, gank_notice["jungleCall"])), "green Gank; ");
    EXPECT_EQ(summary(evaluate_reminder_light(state, moment, gank_notice["jungleCall"])), "");

    Json other = gank_notice["jungleCall"];
    other.set("instance", "b");
    // Lane and call are the same as before, but another instance is another call, and the light
    // goes out.
    EXPECT_EQ(summary(evaluate_reminder_light(state, moment, other)), "clear green Gank; ");
}

TEST(ReminderLights, TheGraverOfTwoIsShown) {
    ReminderLightState state;
    Json skip = gank_notice;
    skip.set("ruleId", "r0");
    skip.member("jungleCall").set("call", "gank_skip");
    reminder_light_from_rule(state, "JUNGLE", gank_notice, false, 1500);
    reminder_light_from_rule(state, "JUNGLE", skip, false, 1500);
    // Unties both lights from their calls, because no call is handed to the evaluation below.
    for (auto& [source, light] : state.lights) light.call = {};
    const LightMoment moment{.game_id = "7", .role = "JUNGLE", .enabled = true, .now_ms = 1500};
    EXPECT_EQ(summary(evaluate_reminder_light(state, moment, {})), "red 先别去; ");
    EXPECT_EQ(summary(clear_reminder_lights(state, 1600)), "clear red 先别去; ");
}

TEST(ReminderLights, ALanerSeesWhetherAWaveIsLost) {
    LiveMatch match = live_match(R"({"gameData": {"mapNumber": 11, "gameMode": "CLASSIC"},
                                     "events": {"Events": [{"EventName": "MinionsSpawning", "EventTime": 30}]}})");
    struct Case {
        const char* name;
        std::string_view role;
        double game_time;
        const char* expected;
        double gold = 300;
        bool is_home = false;
    };
    // The minions spawned at 30, so the first three rows lie 155, 160 and 170 seconds after that.
    // A single coin decides between the first row and the one with 299.
    const Case cases[] = {{"right after a cannon wave", "MID", 185, "green Cannon recall; "},
                          {"a little later", "MID", 190, "yellow Buy & run out; "},
                          {"too late", "MID", 200, "red Shove next wave; "},
                          {"junglers have no wave", "JUNGLE", 185, ""},
                          {"the lanes are over", "MID", 840, ""},
                          {"not even boots", "MID", 185, "", 299},
                          {"he is there", "MID", 185, "", 300, true}};
    for (const Case& c : cases) {
        ReminderLightState state;
        const LightMoment moment{.game_id = "7", .role = c.role, .enabled = true, .now_ms = 1000};
        // The rows share the match, so gold is set each time. Otherwise the 299 would stay for the
        // last row, which has to come out empty for another reason.
        match.own.gold = c.gold;
        update_lane_recall_light(state, moment,
                                 {.match = match, .is_home = c.is_home, .game_time = c.game_time, .is_english = true});
        EXPECT_EQ(summary(evaluate_reminder_light(state, moment, {})), c.expected) << c.name;
    }
}

}
}
