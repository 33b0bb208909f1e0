/*
 * Checks that an observation is made once for each tick and champion, and that later askers get
 * the same one.
 */
#include <gtest/gtest.h>
#include "coach/backend/sidecar_observation.hpp"
#include "coach/runtime/running_coach.hpp"

namespace tarnivel::coach {
namespace {

TEST(ObservationOfTick, IsAskedForOnceByAllStages) {
    RunningCoach coach;
    const TickView tick = coach.tick();
    const auto time_seen = [&](const TickView& at, std::string_view champion) {
        const SharedJson seen = observation_of_tick(coach.services, at, champion);
        return seen["generatedAtMs"].as_u64();
    };
    const std::uint64_t first = coach.clock.unix_ms_u64();
    EXPECT_EQ(time_seen(tick, "ahri"), first);
    // With the clock moved on, a newly made observation shows a later time, while a kept one still
    // shows the first.
    coach.clock.advance(1s);
    EXPECT_EQ(time_seen(tick, "ahri"), first);
    EXPECT_EQ(time_seen(tick, "vi"), first + 1000) << "who he is decides what is seen of him";
    EXPECT_EQ(time_seen(coach.tick(), "ahri"), first + 1000) << "the next tick looks again";
}

}
}
