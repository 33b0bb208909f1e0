/*
 * Checks time comparisons in milliseconds that must survive a wall clock being set back.
 */
#include "base/core/numbers.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

constexpr std::uint64_t noon = 1'750'000'000'000, hour = 3'600'000;

TEST(WallClock, DecidesWhatIsDueEvenWhenItIsSetBack) {
    struct Case {
        const char* name;
        std::uint64_t last, now;
        bool is_due;
    };
    // The interval is 5000 ms. A clock that is an hour behind the last time counts as due, or the
    // work would rest for that hour; 3 ms behind doesn't.
    const Case cases[] = {
        {"too soon", noon, noon + 4999, false},
        {"in time", noon, noon + 5000, true},
        {"an hour back", noon, noon - hour, true},
        {"two threads that look at it at once", noon, noon - 3, false},
    };
    for (const Case& c : cases) EXPECT_EQ(has_passed(c.last, c.now, 5000), c.is_due) << c.name;

    EXPECT_TRUE(pause_lasts(noon + 5000, noon, 5000));
    EXPECT_FALSE(pause_lasts(noon, noon, 5000));
    // The end lies 3,605,000 ms ahead, more than the longest pause of 5000.
    EXPECT_FALSE(pause_lasts(noon + 5000, noon - hour, 5000)) << "nobody pauses for so long";
}

}
}
