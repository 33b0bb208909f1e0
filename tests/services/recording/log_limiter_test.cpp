/*
 * Checks that repeated log lines are held back for a while, that a minute's total is capped, and
 * that the next line let through tells how many were dropped.
 */
#include "services/recording/documents/log_limiter.hpp"
#include <gtest/gtest.h>

namespace tarnivel::recording {
namespace {

using Admitted = std::optional<std::uint64_t>;

TEST(RecordingLogLimiter, HoldsBackRepeatsAndSaysHowMany) {
    RecordingLogLimiter limiter;
    // An empty result means held back; 0 means let through with nothing dropped before.
    EXPECT_EQ(limiter.admit("a", 1'000'000), Admitted(0));
    EXPECT_EQ(limiter.admit("a", 1'010'000), Admitted());
    EXPECT_EQ(limiter.admit("a", 900'000), Admitted()) << "the clock was set back";
    EXPECT_EQ(limiter.admit("a", 1'031'000), Admitted(2));
    EXPECT_EQ(limiter.snapshot()["duplicateSuppressed"], Json(2));
}

TEST(RecordingLogLimiter, LetsTwelveThroughAMinute) {
    RecordingLogLimiter limiter;
    for (int i = 0; i < 12; ++i) EXPECT_TRUE(limiter.admit(std::to_string(i), 1'000'000));
    EXPECT_FALSE(limiter.admit("late", 1'000'000));
    EXPECT_EQ(limiter.admit("late", 1'060'000), Admitted(1));
    EXPECT_EQ(limiter.snapshot()["rateLimited"], Json(1));
}

}
}
