/*
 * Feeds the health samples of a match to a HealthTrend and asks, for a given moment, whether
 * things are calm, whether a burst is under way and how much health was lost. The samples go in
 * first, each with its match and time, then whether the player is dead, then come the questions. A
 * sample of another match drops what was known before.
 */
#include "coach/speech/health_trend.hpp"
#include <gtest/gtest.h>
#include <vector>

namespace tarnivel::coach {
namespace {

struct Sample {
    std::uint64_t at_ms;
    std::optional<double> health;
};

TEST(HealthTrend, TellsACalmMomentFromAFight) {
    struct Case {
        const char* name;
        std::vector<Sample> samples;
        std::optional<bool> dead;
        bool steady, burst;
    };
    // Steady and burst aren't opposites: a loss of 200 that is 2 s old is neither, and after 6 s
    // it counts as steady. Of 1000, a loss of 49 is still steady, while 60 isn't, even when
    // healed.
    const Case cases[] = {
        {"nothing is known", {}, {}, false, false},
        {"hit", {{0, 1000}, {1000, 900}, {2000, 850}}, false, false, true},
        {"hit by less than 5 %", {{0, 1000}, {1000, 951}}, false, true, false},
        {"healing doesn't make up for it", {{0, 1000}, {1000, 940}, {2000, 1000}}, false, false, false},
        {"hit some time ago", {{0, 1000}, {1000, 800}, {3000, 800}}, false, false, false},
        {"that is over", {{0, 1000}, {1000, 800}, {7000, 800}}, false, true, false},
        {"just died", {{0, 1000}, {1000, 0}}, true, true, true},
        {"dead", {{0, 1000}, {1000, 0}, {1500, 0}}, true, true, false},
        {"dead by its health", {{0, 0.5}, {1000, 0}}, {}, true, false},
        {"no health any more", {{0, 1000}, {1000, {}}}, false, false, false},
        {"the same moment twice", {{0, 1000}, {1000, 1000}, {1000, 100}}, false, true, false},
    };
    for (const Case& c : cases) {
        HealthTrend trend;
        for (const Sample& sample : c.samples) trend.add_health_sample("7", sample.at_ms, sample.health, 1000);
        trend.set_health_dead_state(c.dead);
        const std::uint64_t now = c.samples.empty() ? 0 : c.samples.back().at_ms;
        EXPECT_EQ(trend.health_trend_is_steady(now), c.steady) << c.name;
        EXPECT_EQ(trend.health_trend_in_burst(now), c.burst) << c.name;
        // If the samples of match 7 stayed, the row "hit" would give 150 here.
        trend.add_health_sample("8", now + 1, 1000, 1000);
        EXPECT_EQ(trend.health_lost_within(now + 1, 9000), 0) << "another match begins anew";
    }
}

TEST(HealthTrend, ForgetsWhatIsLongAgoButForTheSampleBefore) {
    HealthTrend trend;
    for (std::uint64_t second = 0; second <= 20; ++second)
        trend.add_health_sample("7", second * 1000, 1000 - static_cast<double>(second), 1000);
    // Of the 20 points lost 9 remain, so the oldest sample still held is that of second 11: 989 -
    // 980 = 9.
    EXPECT_EQ(trend.health_lost_within(20'000, 100'000), 9);
}

}
}
