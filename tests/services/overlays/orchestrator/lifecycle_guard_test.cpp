/*
 * Checks that a step of a second or more is logged, and that repeated failures are logged
 * sparingly.
 */
#include "services/overlays/orchestrator/lifecycle_guard.hpp"
#include <gtest/gtest.h>
#include "support/captured.hpp"

namespace tarnivel::overlays {
namespace {

TEST(LifecycleGuard, ReportsSlowSteps) {
    ManualClock clock;
    test::CapturedLog log;
    {
        LifecycleSection section(clock, "first");
        clock.advance(999ms);
        section.advance_lifecycle_section("second");
        // The last step is measured when the section is destroyed, hence the inner scope. 1000 ms
        // is reported, 999 is not.
        clock.advance(1000ms);
    }
    EXPECT_EQ(log.count("slow lifecycle section"), 1);
    EXPECT_EQ(log.count("step=second elapsed_ms=1000"), 1);
}

TEST(LifecycleGuard, ReportsTheSameFailureOnceAMinute) {
    ManualClock clock;
    PanicReports reports(clock);
    test::CapturedLog log;
    // The 31 reports run from 0 to 60 s: the first and last are logged, the 29 between counted.
    for (int i = 0; i <= 30; ++i, clock.advance(2s)) reports.report_orchestrator_panic(" broken ");
    EXPECT_EQ(log.count("panic=broken suppressed=0"), 1);
    EXPECT_EQ(log.count("panic=broken suppressed=29"), 1);
    EXPECT_EQ(log.lines().size(), 2u);
    for (const char* what : {"one", "other", "one", "other"}) reports.report_orchestrator_panic(what);
    EXPECT_EQ(log.lines().size(), 6u);
}

}
}
