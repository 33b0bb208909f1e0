/*
 * Checks how evaluate_flash_down picks a reported Flash timer for a position and how many seconds
 * it has left. One set of timers serves all cases, and only the game time and the position change.
 */
#include "coach/reminders/conditions/flash_down.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(FlashDown, FindsTheFirstTimerThatStillRuns) {
    WatchedMatch match;
    match.readings = parsed(R"({"reportedFlash": {"timers": [
        {"role": "TOP", "champion": "Garen", "expiresAtGameTime": 600, "expiresAtMs": 1099000},
        {"role": "MID", "champion": "Zed", "expiresAtGameTime": 700.5},
        {"role": "ADC", "champion": "Ashe", "expiresAtMs": 1002000},
        {"role": "SUPPORT", "champion": "Leona"}]}})");
    struct Case {
        const char* position;
        double game_time;
        std::optional<double> seconds;
    };
    // Game time goes before the clock in milliseconds: TOP has 1 second left at 599 and none at
    // 600, despite its later expiresAtMs. "any" takes the first running timer in the list, MID
    // with 700.5 - 600 = 100.5, not the shortest. A timer without an expiry never counts.
    const Case cases[] = {
        {"any", 600, 100.5},  {"TOP", 599, 1}, {"TOP", 600, std::nullopt},
        {"self", 600, 100.5}, {"ADC", 600, 2}, {"SUPPORT", 600, std::nullopt},
    };
    for (const Case& c : cases) {
        match.game_time = c.game_time;
        const ConditionAnswer found = match.ask([&](const ConditionContext& context) {
            return evaluate_flash_down(Json::object({{"position", c.position}}), context);
        });
        EXPECT_EQ(found.truth, truth_of(c.seconds.has_value())) << c.position;
        EXPECT_EQ(found.facts["flash_in"].as_f64(), c.seconds) << c.position;
    }
}

}
}
