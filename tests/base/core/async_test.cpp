/*
 * Tests tasks and the things they wait on: scopes with stops and deadlines, queues, signals,
 * semaphores, latest values, intervals and guarded values. The tests of waiting share one list of
 * waits that don't end by themselves, and run each as a task that is stopped or reaches its
 * deadline. Most of the timing runs on a ManualClock, where the order matters: first
 * wait_for_sleepers, so that the task is really waiting, then advance the clock or ask for the
 * stop.
 */
#include "base/core/async.hpp"
#include <gmock/gmock.h>
#include <atomic>
#include <set>
#include <stdexcept>
#include "support/captured.hpp"

namespace tarnivel {

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// Turns a result into one word, "done" or the cause of its error, so that the tests can compare
// text whatever type the result carries.
std::string outcome(const Result<>& result) { return result ? "done" : result.error().cause(); }
template <class T>
std::string outcome(const Result<T>& result) {
    return result ? "done" : result.error().cause();
}

// Every way to wait, each on something that never comes.
struct Wait {
    const char* name;
    std::function<std::string(const Scope&)> run;
};

// Each wait lacks what it needs: an empty queue, a queue of one that is already full, a signal
// nobody raises, a semaphore without permits, and a value that a new reader counts as seen. The
// lambdas copy the shared pointers, so these objects live on after the return and are used again
// from round to round.
std::vector<Wait> endless_waits() {
    auto queue = std::make_shared<Queue<int>>(1);
    auto full = std::make_shared<Queue<int>>(1);
    full->offer(1);
    auto signal = std::make_shared<Signal>();
    auto semaphore = std::make_shared<Semaphore>(0);
    auto latest = std::make_shared<Latest<int>>(1);
    return {
        {"sleep", [](const Scope& scope) { return outcome(scope.sleep(1000h)); }},
        {"queue to read", [=](const Scope& scope) { return outcome(queue->pop(scope)); }},
        {"queue to fill", [=](const Scope& scope) { return outcome(full->push(scope, 2)); }},
        {"signal", [=](const Scope& scope) { return outcome(signal->wait(scope)); }},
        {"semaphore", [=](const Scope& scope) { return outcome(semaphore->acquire(scope)); }},
        {"latest value", [=](const Scope& scope) { return outcome(latest->reader().next(scope)); }},
    };
}

TEST(Waiting, EndsPromptlyWhenItsTaskIsStopped) {
    for (const Wait& wait : endless_waits()) {
        ManualClock clock;
        TaskPool tasks(clock);
        std::string result;
        Task task = tasks.start("waits", [&](Scope& scope) { result = wait.run(scope); });
        // From here on the task is waiting. Nobody advances this clock, so the stop is the one
        // thing that can end the wait.
        ASSERT_TRUE(clock.wait_for_sleepers(1)) << wait.name;
        // Measured on the real clock, as the manual one stands still.
        const TimePoint asked = system_clock().now();
        task.request_stop();
        task.join();
        EXPECT_LT(system_clock().now() - asked, 5s) << wait.name;
        EXPECT_EQ(result, cancelled) << wait.name;
    }
}

// Stops that arrive at any moment of a real wait: one that got lost would hang here.
TEST(Waiting, MissesNoStop) {
    for (const Wait& wait : endless_waits()) {
        TaskPool tasks;
        for (int round = 0; round < 300; ++round) {
            // Shows that the task's body has started, though not that it waits already: the stop
            // may come before, during or after the step into the wait.
            std::atomic<bool> begun = false;
            std::string result;
            Task task = tasks.start("waits", [&](Scope& scope) {
                begun = true;
                result = wait.run(scope);
            });
            while (!begun) std::this_thread::yield();
            // Round 0 stops at once, round 299 after 299 calls; the calls serve as a tiny delay
            // that needs no sleep.
            for (int i = 0; i < round; ++i) task.running();  // a little later each time
            task.request_stop();
            task.join();
            ASSERT_EQ(result, cancelled) << wait.name;
        }
    }
}

TEST(Waiting, EndsAtTheDeadline) {
    for (const Wait& wait : endless_waits()) {
        ManualClock clock;
        TaskPool tasks(clock);
        std::string result;
        Task task = tasks.start("waits", [&](Scope& scope) { result = wait.run(scope.within(10s)); });
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(9999ms);
        // At 9.999 s the task has to look at the clock, find time left and sleep again. One more
        // millisecond makes exactly 10 s, and that counts as over.
        ASSERT_TRUE(clock.wait_for_sleepers(1)) << wait.name;
        EXPECT_TRUE(task.running());
        clock.advance(1ms);
        task.join();
        EXPECT_EQ(result, timed_out) << wait.name;
    }
    EXPECT_EQ(outcome(Scope().within(1ms).sleep(1000h)), timed_out);  // the real clock
}

TEST(Scope, LimitsOnlyShorten) {
    ManualClock clock;
    const Scope scope(clock);
    // Adding the longest duration to the present time would overflow; the limit has to stay at
    // "never" instead.
    EXPECT_EQ(scope.within(Duration::max()).deadline(), Scope::never);
    EXPECT_EQ(scope.within(5s).within(1min).remaining(), Duration(5s));
    EXPECT_EQ(scope.within(1min).within(5s).remaining(), Duration(5s));
    // A limit of zero has run out at once, without any wait.
    EXPECT_EQ(outcome(scope.within(0s).check()), timed_out);
}

TEST(Cancellable, EndsByItselfAndWithItsParent) {
    std::stop_source parent;
    const Scope scope(system_clock(), parent.get_token());
    Cancellable first(scope), second(scope);
    first.cancel();
    EXPECT_TRUE(first.scope().stopping());
    EXPECT_FALSE(second.scope().stopping());
    parent.request_stop();
    EXPECT_TRUE(second.scope().stopping());
    // One that is made after its parent was stopped begins as stopped.
    EXPECT_TRUE(Cancellable(scope).scope().stopping());
}

TEST(ManualClock, CountsOnlySleepersThatHaveLookedAgain) {
    ManualClock clock;
    Queue<int> queue;
    std::atomic<int> sum = 0;
    TaskPool tasks(clock);
    tasks.start("adds", [&](Scope& scope) {
        while (auto value = queue.pop(scope)) sum += *value;
    });
    // After offer the task may still look asleep although its value is waiting. If
    // wait_for_sleepers counted it then, sum would be one short; many rounds give that moment a
    // chance to occur.
    for (int round = 1; round <= 500; ++round) {
        queue.offer(1);
        ASSERT_TRUE(clock.wait_for_sleepers(1));
        ASSERT_EQ(sum, round);
    }
}

TEST(ManualClock, MovesBothClocksAndLetsTheWallClockJump) {
    ManualClock clock(5'000);
    const TimePoint start = clock.now();
    clock.advance(1500ms);
    EXPECT_EQ(clock.unix_ms(), 6'500);
    // Just the wall clock is set back. The unsigned reading stops at 0, the steady clock still
    // shows 1500 ms since the start, and 30 ms later the wall clock stands at -10 + 30 = 20.
    clock.set_unix_ms(-10);
    EXPECT_EQ(clock.unix_ms_u64(), 0u);
    EXPECT_EQ(clock.now() - start, Duration(1500ms));
    clock.advance(30ms);
    EXPECT_EQ(clock.unix_ms(), 20);
}

TEST(Interval, KeepsItsRhythmWhenBeatsWereMissed) {
    struct Case {
        Interval::Late late;
        std::vector<int> next;  // seconds after the start, seen after each beat
    };
    // The first beat is due at once and sets the next to 10. After 35 s of work, skip moves on to
    // 40, the next multiple of ten, while catch_up goes to 20. After 5 s more the time is 40:
    // skip's beat is just due and gives 50, catch_up still lags and gives 30.
    for (const Case& c : {Case{Interval::Late::skip, {10, 40, 50}}, Case{Interval::Late::catch_up, {10, 20, 30}}}) {
        ManualClock clock;
        const TimePoint start = clock.now();
        Interval interval(clock, 10s, c.late);
        std::vector<int> next;
        for (Duration work : {35s, 5s, 0s}) {
            ASSERT_TRUE(interval.wait(Scope(clock)));  // due already, or this would never end
            next.push_back(static_cast<int>((interval.next() - start) / 1s));
            clock.advance(work);
        }
        EXPECT_EQ(next, c.next);
    }
}

TEST(Signal, HoldsOneWakeUp) {
    Signal signal;
    signal.raise();
    // Melts into the first raise: one wait uses up both, and take finds nothing.
    signal.raise();
    EXPECT_EQ(outcome(signal.wait(Scope())), "done");
    EXPECT_FALSE(signal.take());
}

TEST(Latest, ReadersSeeTheNewestValueOnceAndTheEnd) {
    Latest<int> latest(1);
    auto reader = latest.reader();
    latest.send(2);
    latest.send(3);
    // The 2 was replaced before the reader looked, so it is skipped.
    EXPECT_EQ(reader.next(Scope()).value(), 3);
    latest.send(4);
    latest.close();
    // A value sent before the close is still handed out; the end comes after it.
    EXPECT_EQ(reader.next(Scope()).value(), 4);
    EXPECT_EQ(outcome(reader.next(Scope())), "closed");
}

TEST(Queue, IsBoundedAndDrainsAfterItsEnd) {
    Queue<int> queue(2);
    EXPECT_TRUE(queue.offer(1));
    EXPECT_TRUE(queue.push(Scope(), 2));
    // offer doesn't wait for room: it refuses at once when the queue is full.
    EXPECT_FALSE(queue.offer(3));
    queue.close();
    // Closing refuses new values, even to a push that would otherwise wait for room, but the two
    // inside can still be taken in their order.
    EXPECT_EQ(outcome(queue.push(Scope(), 3)), "closed");
    EXPECT_EQ(queue.pop(Scope()).value(), 1);
    EXPECT_EQ(queue.pop(Scope()).value(), 2);
    EXPECT_EQ(outcome(queue.pop(Scope())), "closed");
}

TEST(Semaphore, NeverLetsTooManyIn) {
    Semaphore semaphore(3);
    std::atomic<int> inside = 0, most = 0, passed = 0;
    {
        TaskPool tasks;
        for (int i = 0; i < 40; ++i)
            tasks.start("worker", [&](Scope&) {
                // Held until the lambda returns, so the count goes down before the permit does.
                // The other way round, the next worker could be counted too early.
                auto permit = semaphore.acquire(Scope());
                const int now = ++inside;
                // Raises most to now unless another worker has set it higher. A failed exchange
                // loads the current value into seen, and the condition is tried again.
                for (int seen = most; seen < now && !most.compare_exchange_weak(seen, now);) {
                }
                std::this_thread::yield();
                --inside;
                ++passed;
            });
        while (passed < 40) std::this_thread::yield();
    }
    EXPECT_LE(most, 3);
    // Shows that the permits came back.
    EXPECT_TRUE(semaphore.try_acquire());
}

TEST(TaskPool, ReportsAnEscapedExceptionOnceAndGoesOn) {
    test::CapturedFailures failures;
    TaskPool tasks;
    tasks.start("library failure", [](Scope&) { throw std::runtime_error("from a library"); }).join();
    tasks.start("own failure", [](Scope&) { panic("impossible state"); }).join();
    std::atomic<bool> ran = false;
    tasks.start("healthy", [&](Scope&) { ran = true; }).join();
    EXPECT_TRUE(ran);

    const auto all = failures.all();
    ASSERT_EQ(all.size(), 2u);
    EXPECT_EQ(all[0].payload, "from a library");
    EXPECT_EQ(all[1].payload, "impossible state");
    for (const Failure& failure : all) {
        // A std::runtime_error carries no place of its own, yet its report must name this file as
        // well; the backtrace tells which task caught it.
        EXPECT_EQ(failure.file, "tests/base/core/async_test.cpp");
        EXPECT_GT(failure.line, 0u);
        EXPECT_THAT(failure.backtrace, HasSubstr("tarnivel::Task::State::run"));
    }
    EXPECT_THAT(all[0].backtrace, HasSubstr("caught in task library failure"));
}

TEST(TaskPool, StopsAndJoinsEverything) {
    std::atomic<int> ended = 0;
    TaskPool tasks;
    for (int i = 0; i < 20; ++i)
        tasks.start("sleeper " + std::to_string(i), [&](Scope& scope) {
            static_cast<void>(scope.sleep(1000h));
            // Work that a task begins while everything ends isn't started any more.
            if (!tasks.start("late", [](Scope&) {}).running()) ++ended;
        });
    EXPECT_EQ(tasks.running().size(), 20u);
    tasks.stop_all();
    EXPECT_EQ(ended, 20);
    EXPECT_THAT(tasks.running(), ElementsAre());
}

TEST(TaskPool, ShortTasksShareThreads) {
    TaskPool tasks;
    std::set<std::thread::id> threads;
    // Each task is joined before the next starts, so the set needs no lock.
    for (int i = 0; i < 1000; ++i)
        tasks.start("short", [&](Scope&) { threads.insert(std::this_thread::get_id()); }).join();
    EXPECT_LE(threads.size(), 20u);
}

TEST(TaskPool, TakesTasksFromManyThreads) {
    std::atomic<int> ran = 0;
    {
        TaskPool tasks;
        std::vector<Task> starters;
        for (int i = 0; i < 8; ++i)
            starters.push_back(tasks.start("starter", [&](Scope&) {
                std::vector<Task> started;
                for (int j = 0; j < 200; ++j) started.push_back(tasks.start("short", [&](Scope&) { ++ran; }));
                // Starters occupy threads of the pool while they wait for their own short tasks; a
                // pool without a thread to spare for those would hang here.
                for (const Task& task : started) task.join();
            }));
        for (const Task& task : starters) task.join();
    }
    EXPECT_EQ(ran, 8 * 200);
}

#ifdef TN_DEBUG_CHECKS
TEST(Guarded, PanicsInPlaceOfHanging) {
    test::CapturedFailures failures;
    Guarded<int> plain;
    Guarded<int, 1> low;
    Guarded<int, 2> high;
    {
        // Levels may be locked upwards, 1 and then 2, and a value without a level after them.
        // Locking the same value twice panics, and so does 1 while 2 is held.
        auto first = low.lock();
        auto second = high.lock();
        auto third = plain.lock();
        EXPECT_THROW(plain.lock(), Panic);
    }
    auto held = high.lock();
    EXPECT_THROW(low.lock(), Panic);
    EXPECT_EQ(failures.all().size(), 2u);
}
#endif

}

}
