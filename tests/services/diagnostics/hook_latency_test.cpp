#include "services/diagnostics/hook_latency.hpp"
#include <gtest/gtest.h>
#include "services/diagnostics/keyboard_hook.hpp"
#include "support/parsed.hpp"

namespace tarnivel::diagnostics {
namespace {

TEST(HookLatency, CountsWhatWasSlow) {
    ManualClock clock(5000);
    LatencyCounter counter;
    for (const Duration duration : {Duration(3500us), Duration(8ms)}) counter.record_hook_latency(duration, clock);
    EXPECT_EQ(counter.to_json(), parsed(R"({"sampleCount": 2, "maxMs": 8.0, "atLeast8Ms": 1, "atLeast16Ms": 0,
        "atLeast50Ms": 0, "lastSlowAtUnixMs": null, "lastSlowMs": null})"));
    counter.record_hook_latency(50ms, clock);
    counter.record_hook_latency(16ms, clock);
    EXPECT_EQ(counter.to_json(), parsed(R"({"sampleCount": 4, "maxMs": 50.0, "atLeast8Ms": 3, "atLeast16Ms": 2,
        "atLeast50Ms": 1, "lastSlowAtUnixMs": 5000, "lastSlowMs": 16.0})"));
}

TEST(KeyboardHook, TellsWhetherKeysAreFollowed) {
    ManualClock clock(5000);
    KeyboardHook hook(clock);
    const auto state = [&] {
        const Json told = hook.snapshot();
        return Json::array({told["installSucceeded"], told["installObservedAtUnixMs"], told["registrationHresult"],
                            told["hookThreadRunning"]});
    };
    EXPECT_EQ(state(), parsed("[null, null, null, false]"));
    hook.record_keyboard_hook_install_failed(-2147024891);
    EXPECT_EQ(state(), parsed("[false, 5000, -2147024891, false]"));
    hook.record_keyboard_hook_installed();
    EXPECT_EQ(state(), parsed("[true, 5000, null, true]"));
    hook.record_keyboard_hook_thread_stopped();
    hook.record_routing_latency(2500us);
    EXPECT_EQ(state(), parsed("[true, 5000, null, false]"));
    EXPECT_EQ(hook.snapshot()["routing"]["maxMs"], 2.5);
    EXPECT_EQ(hook.snapshot()["nextHook"]["sampleCount"], 0);
}

TEST(HookLatency, SortsDurationsIntoBuckets) {
    struct Case {
        std::uint64_t us;
        std::size_t bucket;
        std::uint64_t upper_bound;
    };
    const Case cases[] = {{0, 0, 10},
                          {9, 0, 10},
                          {10'239, 1023, 10'240},
                          {10'240, 1024, 10'880},
                          {20'479, 1039, 20'480},
                          {20'480, 1040, 21'760}};
    for (const auto& [us, bucket, upper_bound] : cases) {
        EXPECT_EQ(CallbackMinutes::bucket_of(us), bucket) << us;
        EXPECT_EQ(CallbackMinutes::upper_bound_of(bucket), upper_bound) << us;
    }
}

TEST(HookLatency, RemembersFiveMinutes) {
    ManualClock clock(0);
    CallbackMinutes minutes(clock);
    for (int i = 0; i < 98; ++i) minutes.record_hook_callback_minute(5us);
    for (const Duration slow : {2ms, 30ms}) minutes.record_hook_callback_minute(slow);
    clock.advance(1min);
    EXPECT_EQ(minutes.to_json(), parsed(R"([
        {"minuteStartUnixMs": 0, "callbackCount": 100, "p99Us": 2010, "over1Ms": 2},
        {"minuteStartUnixMs": 60000, "callbackCount": 0, "p99Us": 0, "over1Ms": 0}])"));
    clock.advance(9min);
    minutes.record_hook_callback_minute(1ns);
    const Json later = minutes.to_json();
    ASSERT_EQ(later.size(), 5u);
    EXPECT_EQ(later[0], parsed(R"({"minuteStartUnixMs": 360000, "callbackCount": 0, "p99Us": 0, "over1Ms": 0})"));
    EXPECT_EQ(later[4], parsed(R"({"minuteStartUnixMs": 600000, "callbackCount": 1, "p99Us": 1, "over1Ms": 0})"));
}

}
}
