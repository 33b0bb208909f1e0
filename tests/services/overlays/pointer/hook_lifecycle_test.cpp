/*
 * Checks when the pointer hook is to be installed, kept or removed. Each decision follows from
 * whether it is wanted, whether it is installed, whether a press is held, and the time. Only
 * recorded failures leave state behind.
 */
#include "services/overlays/pointer/hook_lifecycle.hpp"
#include <gtest/gtest.h>

namespace tarnivel::overlays {
namespace {

using enum HookLifecycle::Action;

TEST(HookLifecycle, StaysForAPressThatIsHeld) {
    HookLifecycle lifecycle;
    const TimePoint now;
    EXPECT_EQ(lifecycle.decide_hook_request(false, false, false, now), none);
    EXPECT_EQ(lifecycle.decide_hook_request(true, false, false, now), install);
    EXPECT_EQ(lifecycle.decide_hook_request(true, true, false, now), none);
    // Nobody wants the hook any more, but the held press keeps it until its release.
    EXPECT_EQ(lifecycle.decide_hook_request(false, true, true, now), hold);
    EXPECT_EQ(lifecycle.decide_hook_request(false, true, false, now), remove);
}

TEST(HookLifecycle, TriesFourTimesUntilTheWishChanges) {
    HookLifecycle lifecycle;
    TimePoint now;
    for (const Duration pause : {Duration(250ms), Duration(1s), Duration(3s)}) {
        EXPECT_EQ(lifecycle.decide_hook_request(true, false, false, now), install);
        lifecycle.record_hook_request_failure(now);
        EXPECT_EQ(lifecycle.decide_hook_request(true, false, false, now + pause - 1ms), none);
        now += pause;
    }
    EXPECT_EQ(lifecycle.decide_hook_request(true, false, false, now), install);
    lifecycle.record_hook_request_failure(now);
    // The fourth failure ends the attempts for good. One request without the wish clears the
    // count.
    EXPECT_EQ(lifecycle.decide_hook_request(true, false, false, now + 1h), none);
    EXPECT_EQ(lifecycle.decide_hook_request(false, false, false, now), none);
    EXPECT_EQ(lifecycle.decide_hook_request(true, false, false, now), install);
}

}
}
