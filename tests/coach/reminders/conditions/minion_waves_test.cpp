/*
 * Checks the timetable of minion waves and the condition built on it, which holds for a short
 * while after a cannon wave. The timetable is tried over a whole span at once, the condition at
 * single moments around its limits. The first wave's time is taken from an event in the match, and
 * on another map there is no answer.
 */
#include "coach/reminders/conditions/minion_waves.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

TEST(MinionWaves, BringCannonsMoreAndMoreOften) {
    std::vector<double> cannons;
    for (const MinionWave& wave : minion_wave_schedule(0, 1540))
        if (wave.has_cannon && wave.spawns_at >= 720) cannons.push_back(wave.spawns_at);
    // From 720 to 810 are three waves of 30 seconds. By the end the gap has shrunk to 25, from
    // 1515 to 1540, and a wave right at the end of the span is included.
    EXPECT_THAT(std::vector(cannons.begin(), cannons.begin() + 4), ElementsAre(720, 810, 865, 915));
    EXPECT_THAT(std::vector(cannons.end() - 3, cannons.end()), ElementsAre(1465, 1515, 1540));
    EXPECT_THAT(minion_wave_schedule(0, 1e9), testing::IsEmpty()) << "no match lasts so long";
}

TEST(MinionWaves, ACannonWaveHoldsForTenSeconds) {
    struct Case {
        double first_wave;
        int delay;
        double time;
        Truth expected;
    };
    // With the first wave at 31.5, the third comes 60 seconds later at 91.5. The condition holds
    // from then until just before 101.5, and a delay of 20 moves its start to 111.5. A first wave
    // at 65 doesn't fit the timetable, so nothing is concluded.
    const Case cases[] = {
        {31.5, 0, 91.4, Truth::no},    {31.5, 0, 91.5, Truth::yes}, {31.5, 0, 101.5, Truth::no},
        {31.5, 20, 111.5, Truth::yes}, {65, 0, 95, Truth::unknown},
    };
    for (const Case& c : cases) {
        WatchedMatch match;
        match.happens(fmt::format(R"({{"EventName": "MinionsSpawning", "EventTime": {}}})", c.first_wave));
        match.game_time = c.time;
        auto answer = [&] {
            return match.ask([&](const ConditionContext& context) {
                return evaluate_cannon_wave(Json::object({{"value", c.delay}}), context);
            });
        };
        EXPECT_EQ(answer().truth, c.expected) << c.time;
        EXPECT_EQ(answer().facts["wave"], c.expected == Truth::yes ? Json(3u) : Json());
        // The lambda asks the match again, so this change alone turns the earlier answer into
        // unknown.
        match.snapshot.member("gameData").set("mapNumber", 12);
        EXPECT_EQ(answer().truth, Truth::unknown);
        EXPECT_FALSE(latest_minion_wave(read_live_match(match.snapshot), c.time));
    }
}

}
}
