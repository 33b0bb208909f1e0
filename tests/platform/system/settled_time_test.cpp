/*
 * Feeds clock readings one after another into a history and checks after each which time counts as
 * settled. The history carries over from reading to reading, so their order within a case matters.
 */
#include "platform/system/settled_time.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

// In milliseconds; begin lies far enough from zero for the case in which the clock falls years
// behind.
constexpr std::uint64_t hour = 3'600'000, day = 24 * hour, begin = 1'000 * day;

TEST(SettledTime, IsWhatTheClockHasKeptToForADay) {
    struct Reading {
        std::uint64_t at, running;  // since the machine's start
        const char* start;
        std::uint64_t settled;  // afterwards; 0: not yet
    };
    struct Case {
        const char* name;
        std::vector<Reading> readings;
    };
    // Within one start, the running time checks the clock. In "set twice while the machine runs",
    // the clock goes on by 29 days while the machine runs for one hour, so nothing new settles.
    // The last reading is a day on by both measures, so begin + 60 * day settles.
    const Case cases[] = {
        {"who plays every day",
         {{begin, 0, "a", 0},
          {begin + 5 * hour, 5 * hour, "a", 0},
          {begin + day, hour, "b", begin},
          {begin + 2 * day, hour, "c", begin + day}}},
        {"weeks ahead for one match, then right again",
         {{begin, 0, "a", 0},
          {begin + day, 0, "b", begin},
          {begin + 22 * day, 0, "c", begin + day},
          {begin + 22 * day + hour, hour, "c", begin + day},
          {begin + 2 * day, 0, "d", begin + day}}},
        {"set twice while the machine runs",
         {{begin, 0, "a", 0},
          {begin + day, day, "a", begin},
          {begin + 30 * day, day + hour, "a", begin},
          {begin + 60 * day, day + 2 * hour, "a", begin},
          {begin + 61 * day, 2 * day + 2 * hour, "a", begin + 60 * day}}},
        {"a holiday",
         {{begin, 0, "a", 0},
          {begin + day, 0, "b", begin},
          {begin + 30 * day, 0, "c", begin + day},
          {begin + 31 * day, day, "c", begin + 30 * day}}},
        {"years behind, as with an empty battery",
         {{begin, 0, "a", 0}, {begin + day, 0, "b", begin}, {day, 0, "c", day}, {begin + 2 * day, 0, "d", day}}},
    };
    for (const Case& c : cases) {
        ClockHistory history;
        for (std::size_t i = 0; i < c.readings.size(); ++i) {
            const Reading& now = c.readings[i];
            history = with_reading(std::move(history), {now.at, now.running, now.start});
            EXPECT_EQ(history.settled_ms, now.settled) << c.name << ", reading " << i;
        }
    }
}

}
}
