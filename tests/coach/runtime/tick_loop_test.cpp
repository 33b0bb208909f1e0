/*
 * Checks the loop that runs the coach's ticks and the tracker that notices when one hangs. The
 * tracker is tested alone with plain times. The loop runs on real tasks with a manual clock: ticks
 * report through the queue seen, and a test waits until the tasks sleep before it moves the clock,
 * since a task that isn't asleep yet could miss the step.
 */
#include "coach/runtime/tick_loop.hpp"
#include <gmock/gmock.h>
#include "support/captured.hpp"
#include "support/patience.hpp"

namespace tarnivel::coach {
namespace {

// A stall is reported 12 s after the dispatch, 1000 + 12000 = 13000, and again 30 s later with the
// one report held back in between. A restart is due after 45 s, at 46000. The tick sent at 47000
// has to wait until 106000, a minute after the last restart, though its own 45 s are over at
// 92000.
TEST(StageTracker, ReportsAndRestartsInTime) {
    CoachTickStageTracker tracker;
    tracker.dispatch(1'000);
    EXPECT_FALSE(tracker.check_stall(12'999, true));
    EXPECT_FALSE(tracker.check_stall(13'000, false)) << "outside a match nothing hangs";
    ASSERT_TRUE(tracker.check_stall(13'000, true));
    EXPECT_FALSE(tracker.check_stall(42'999, true));
    EXPECT_EQ(tracker.check_stall(43'000, true)->suppressed, 1u);

    EXPECT_FALSE(tracker.should_restart(45'999, true));
    EXPECT_TRUE(tracker.should_restart(46'000, true));
    EXPECT_EQ(tracker.mark_restarted(46'000), 1u);
    EXPECT_FALSE(tracker.should_restart(200'000, true)) << "no tick is in progress";
    tracker.dispatch(47'000);
    EXPECT_FALSE(tracker.should_restart(105'999, true)) << "once a minute at most";
    EXPECT_TRUE(tracker.should_restart(106'000, true));
    tracker.mark_restarted(106'000);
    tracker.mark_restarted(106'000);
    tracker.dispatch(107'000);
    EXPECT_FALSE(tracker.should_restart(900'000, true)) << "three between two completed ticks";
    // A completed tick sets the count of restarts back, so the next hanging tick may be replaced
    // again.
    tracker.complete("tick_complete", 900'000);
    tracker.dispatch(900'000);
    EXPECT_TRUE(tracker.should_restart(990'000, true));
    tracker.mark_stage("nonsense", 990'000, {});
    EXPECT_EQ(tracker.snapshot(990'000).stage, "unknown");
}

// A test that needs another tick replaces the function before it builds the loop, which receives
// it at construction.
struct Loop : testing::Test {
    test::CapturedLog log;
    ManualClock clock;
    Queue<std::string> seen;
    std::function<Result<>(const TickScope&)> tick = [this](const TickScope&) {
        seen.offer("tick");
        return Result<>();
    };

    // A tick that doesn't come yields "nothing" and fails the comparison instead of blocking the
    // test.
    std::string next() { return seen.pop(Scope().within(test::patience)).value_or("nothing"); }
};

TEST_F(Loop, TicksAtOnceAndThenEverySecond) {
    TaskPool tasks(clock);
    TickLoop loop(tasks, {.tick = tick,
                          .sighting_pass = [&](const Scope&) { seen.offer("sighting"); },
                          .phase = [] { return GamePhase::in_progress; }});
    loop.start();
    EXPECT_EQ(next(), "tick");
    // The two sleepers are the loop and its watchdog.
    ASSERT_TRUE(clock.wait_for_sleepers(2));
    loop.wake_for_sighting();
    EXPECT_EQ(next(), "sighting");
    ASSERT_TRUE(clock.wait_for_sleepers(2));
    // Ticks are due after 1, 2 and 3 s. The remaining 500 ms bring none, so the queue is empty
    // afterwards.
    clock.advance(3500ms);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(next(), "tick") << "missed ticks are caught up";
    ASSERT_TRUE(clock.wait_for_sleepers(2));
    EXPECT_EQ(seen.size(), 0u);
    tasks.stop_all();
}

TEST_F(Loop, OutlivesWhatATickDoes) {
    int count = 0;
    tick = [&](const TickScope& scope) -> Result<> {
        ++count;
        seen.offer(std::to_string(count));
        if (count <= 2) return fail(" broken ");
        if (count == 3) throw std::runtime_error("defect");
        // The tick moves the clock past its own time limit, and mark_stage then ends it before
        // "never" is sent. This also makes the fifth tick due, so the test doesn't advance the
        // clock for it.
        if (count == 4) {
            clock.advance(26s);
            scope.mark_stage("heartbeat");
            seen.offer("never");
        }
        return {};
    };
    TaskPool tasks(clock);
    TickLoop loop(tasks,
                  {.tick = tick, .sighting_pass = [](const Scope&) {}, .phase = [] { return GamePhase::lobby; }});
    loop.start();
    for (int i = 1; i <= 5; ++i) {
        EXPECT_EQ(next(), std::to_string(i));
        if (i < 4) {
            ASSERT_TRUE(clock.wait_for_sleepers(2));
            clock.advance(1s);
        }
    }
    tasks.stop_all();
    // Two ticks failed with the same text, but it is logged once.
    EXPECT_EQ(log.count("realtime coach tick failed"), 1);
    EXPECT_EQ(log.count("realtime coach tick panicked; continuing loop"), 1);
    EXPECT_EQ(log.count("realtime coach tick timed out; continuing loop"), 1);
}

TEST_F(Loop, ReplacesAWedgedLoopAndForgetsIt) {
    std::mutex mutex;
    std::condition_variable released;
    bool release = false;
    std::atomic<int> ticks = 0, stale = 0;
    tick = [&](const TickScope& scope) -> Result<> {
        if (++ticks == 1) {
            // Code that waits for nothing and can't be told to stop.
            std::unique_lock lock(mutex);
            seen.offer("wedged");
            released.wait(lock, [&] { return release; });
            if (!scope.is_current()) ++stale;
            scope.mark_stage("heartbeat");
            seen.offer("never");
        }
        seen.offer("tick");
        return {};
    };
    TaskPool tasks(clock);
    TickLoop loop(tasks,
                  {.tick = tick, .sighting_pass = [](const Scope&) {}, .phase = [] { return GamePhase::in_progress; }});
    loop.start();
    EXPECT_EQ(next(), "wedged");
    // Nine steps of 5 s make the 45 s after which a restart is due. The stall is reported at 15 s,
    // the first step past 12, and again at 45 s. Only the watchdog sleeps here, as the loop is
    // stuck in its tick.
    for (int i = 0; i < 9; ++i) {
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(5s);
    }
    EXPECT_EQ(next(), "tick") << "another loop has taken over";
    EXPECT_EQ(log.count("realtime coach tick watchdog detected stalled stage"), 2);
    {
        // The flag is set under the mutex so that the waiting tick can't miss the wake-up.
        std::lock_guard lock(mutex);
        release = true;
    }
    released.notify_all();
    tasks.stop_all();
    // The old tick finds that it is no longer current and ends at mark_stage, without a message
    // and without being logged as timed out.
    EXPECT_EQ(stale, 1);
    while (auto text = seen.take()) EXPECT_NE(*text, "never");
    EXPECT_EQ(log.count("realtime coach tick timed out; continuing loop"), 0);
}

}
}
