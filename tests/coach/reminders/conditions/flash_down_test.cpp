#include "coach/reminders/conditions/flash_down.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(FlashDown, FindsTheFirstTimerThatStillRuns) {
    const Json timers = parse_json(R"({"timers": [
        {"role": "TOP", "champion": "Garen", "expiresAtGameTime": 600, "expiresAtMs": 99000},
        {"role": "MID", "champion": "Zed", "expiresAtGameTime": 700.5},
        {"role": "ADC", "champion": "Ashe", "expiresAtMs": 12000},
        {"role": "SUPPORT", "champion": "Leona"}]})")
                            .value();
    struct Case {
        const char* position;
        std::optional<double> game_time;
        std::optional<double> seconds;
    };
    const Case cases[] = {
        {"any", 600, 100.5}, {"TOP", 599, 1}, {"TOP", 600, std::nullopt}, {"self", 600, 100.5},
        {"ADC", 600, 2},     {"any", {}, 89}, {"MID", {}, std::nullopt},  {"SUPPORT", 600, std::nullopt},
    };
    for (const Case& c : cases) {
        const auto found =
            evaluate_flash_down(Json::object({{"position", c.position}}), timers, "MID", c.game_time, 10000);
        EXPECT_EQ(found ? (*found)["flash_in"].as_f64() : std::nullopt, c.seconds) << c.position;
    }
}

}
}
