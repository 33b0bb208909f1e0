/*
 * Feeds made-up screens straight into judge_status and checks what comes out. The first test
 * follows one status per role through display_status_lights to the overlay news of a running
 * coach. The second sends 400 damaged frames per role through one lasting state, where surviving
 * without a crash counts as much as the statuses that still appear.
 */
#include <gmock/gmock.h>
#include "coach/lanes/laning_screen.hpp"
#include "coach/runtime/running_coach.hpp"
#include "coach/runtime/status/status_runtime.hpp"
#include "coach/runtime/status_lights.hpp"
#include "support/disturbed.hpp"

namespace tarnivel::coach {
namespace {

const StatusConditions watching{.in_game = true, .status_lights = true, .requests_are_ready = true, .map_id = 11};

StatusOutcome judge(CoachLiveState& state, const Screen& screen) {
    return judge_status(state, screen.tick(), watching, StatusInputs{.visual_evidence = screen.visual});
}

TEST(LaneStatus, EachRoleIsWarnedInTheOverlay) {
    for (const std::string role : {"TOP", "MID", "ADC", "SUPPORT"}) {
        RunningCoach coach(fmt::format(R"({{"betaCoachFeatures": {{"{}": {{"statusLights": true}}}}}})", role));
        Screen screen(role);
        // The screen takes its time from the coach's clock because display_status_lights measures
        // the age of a status on that clock.
        screen.now = coach.clock.unix_ms_u64();
        screen.visual.set("observedAtMs", screen.now);
        screen.snapshot.member("activePlayer").member("championStats").set("attackRange", 550);
        screen.player("ORDER", role).set("level", 5);
        // The two bottom roles share a lane, so they meet two enemies there and the others one.
        const bool is_at_bottom = role == "ADC" || role == "SUPPORT";
        screen.place("CHAOS", is_at_bottom ? "ADC" : role, {3000, 9700});
        if (is_at_bottom) screen.place("CHAOS", "SUPPORT", {3700, 9000});
        for (Json& icon : screen.visual.member("minimap_positions").items())
            icon.set("lane_region", is_at_bottom ? "bot" : "top");

        const StatusOutcome outcome = judge(*coach.live.lock(), screen);
        ASSERT_FALSE(outcome.status_to_show.is_null()) << role;
        display_status_lights(coach.services, coach.live, outcome.status_to_show);
        EXPECT_THAT(coach.news(), testing::Contains(testing::AllOf(testing::StartsWith("live-guidance-update "),
                                                                   testing::HasSubstr("当前对拼不利"))))
            << role;
    }
}

TEST(LaneStatus, AnythingMayComeIn) {
    // The fixed seed makes a failing frame come back on the next run.
    std::minstd_rand chance(7);
    for (const char* role : {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}) {
        Screen whole(role);
        for (const char* each : {"JUNGLE", "ADC", "SUPPORT"}) whole.place("CHAOS", each, {3200, 9400});
        for (const char* each : {"ADC", "SUPPORT"})
            if (whole.role != each) whole.place("ORDER", each, {3300, 9000});
        for (Json& icon : whole.visual.member("minimap_positions").items()) icon.set("lane_region", "bot");
        whole.kill(whole.enemy("TOP"), 40);
        CoachLiveState state;
        int statuses = 0;
        for (int frame = 0; frame < 400; ++frame) {
            whole.set_time(whole.time + 0.1);
            Screen screen = whole;
            screen.visual.set("observedAtMs", screen.now);
            // One side of a copy is damaged per frame, so damage doesn't pile up in whole. The
            // time stamp is set before, so that it can be hit as well.
            disturb(chance() % 2 ? screen.visual : screen.snapshot, chance);
            statuses += !judge(state, screen).status_to_show.is_null();
        }
        // Without a single status the frames would have tested little.
        EXPECT_TRUE(statuses > 0 || whole.role == "JUNGLE") << role;
    }
}

}
}
