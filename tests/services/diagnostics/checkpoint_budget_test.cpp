#include "services/diagnostics/checkpoint_budget.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::diagnostics {
namespace {

using Refusal = CheckpointBudget::Refusal;

constexpr CheckpointBudget::Moment idle(std::uint64_t now_ms) { return {.now_ms = now_ms}; }
constexpr CheckpointBudget::Moment wanted(std::uint64_t now_ms) { return {.now_ms = now_ms, .is_wanted = true}; }

TEST(CheckpointBudget, WritesSeldomAndLaterAfterASlowWrite) {
    CheckpointBudget budget;
    budget.record_success(100'000, 40, {});
    EXPECT_EQ(budget.precheck(wanted(110'000)), Refusal("write_rate_limited"));
    EXPECT_EQ(budget.precheck(wanted(116'000)), Refusal());

    budget.record_success(100'000, 300, {});
    EXPECT_EQ(budget.precheck(wanted(120'000)), Refusal("slow_write_backoff"));
    EXPECT_EQ(budget.snapshot(120'000)["retryAfterMs"], Json(40'000));
    EXPECT_EQ(budget.snapshot(120'000)["backoffReason"], Json("slow_write"));
    EXPECT_EQ(budget.precheck(wanted(160'000)), Refusal());
    EXPECT_EQ(budget.snapshot(160'000)["backoffReason"], Json());
}

TEST(CheckpointBudget, WritesWhileIdleOnlyWhatChanged) {
    CheckpointBudget budget;
    EXPECT_EQ(budget.decide(idle(0), 1), Refusal());
    budget.record_success(0, 5, 1);
    EXPECT_EQ(budget.decide(idle(20'000), 2), Refusal("idle_rate_limited"));
    EXPECT_EQ(budget.decide(idle(61'000), 1), Refusal("idle_unchanged"));
    EXPECT_EQ(budget.decide(idle(120'000), 2), Refusal("idle_rate_limited"));
    EXPECT_EQ(budget.decide(wanted(120'500), 1), Refusal()) << "a match doesn't wait for changes";
    budget.record_success(120'500, 5, 1);
    EXPECT_EQ(budget.decide(idle(136'000), 2), Refusal());
}

TEST(CheckpointBudget, PausesLongerWithEveryFailure) {
    CheckpointBudget budget;
    for (const std::uint64_t pause : {30'000, 60'000, 120'000, 240'000, 300'000, 300'000}) {
        budget.record_failure(1000);
        EXPECT_EQ(budget.snapshot(1000)["retryAfterMs"], Json(pause));
        EXPECT_EQ(budget.precheck(wanted(1000)), Refusal("retry_backoff"));
    }
    budget.record_success(1000, 5, {});
    EXPECT_EQ(budget.snapshot(1000)["consecutiveWriteFailures"], Json(0));
    EXPECT_EQ(budget.snapshot(1000)["retryAfterMs"], Json(0));
}

TEST(IdleFingerprint, KnowsWhatIsNoChange) {
    const Json before = parsed(R"({
        "processPerformance": {"peak": 3}, "hpCapture": {"state": "running", "workingSetBytes": 7,
        "gpuPacing": {"mode": "slow", "frameModelMs": 1.5}}, "gameWindowProcessTimeline": {"recent": [], "queuedLogging":
        {"enqueued": 3}}, "lcuConnectionTimeline": {"recent": [1], "lastFailure": {"code": "timeout", "probeSeq": 4}},
        "keyboardHook": {"installSucceeded": true, "routing": {"sampleCount": 9, "lastSlowAtUnixMs": null}}})");
    struct Case {
        const char* pointer;
        Json value;
        bool is_change;
    };
    const Case cases[] = {{"processPerformance/peak", 4, false},
                          {"hpCapture/workingSetBytes", 8, false},
                          {"hpCapture/gpuPacing/frameModelMs", 2.5, false},
                          {"hpCapture/gpuPacing/mode", "fast", true},
                          {"gameWindowProcessTimeline/queuedLogging", 4, false},
                          {"gameWindowProcessTimeline/recent", 4, true},
                          {"lcuConnectionTimeline/recent", 4, false},
                          {"lcuConnectionTimeline/lastFailure/probeSeq", 5, false},
                          {"lcuConnectionTimeline/lastFailure/code", "refused", true},
                          {"keyboardHook/routing/sampleCount", 10, false},
                          {"keyboardHook/routing/lastSlowAtUnixMs", 10, true},
                          {"mayhemOcrTimeline", 1, true}};
    for (const Case& c : cases) {
        Json after = before;
        Json* place = &after;
        const std::string pointer = c.pointer;
        for (std::size_t begin = 0; begin <= pointer.size();) {
            const std::size_t end = std::min(pointer.find('/', begin), pointer.size());
            place = &place->member(pointer.substr(begin, end - begin));
            begin = end + 1;
        }
        *place = c.value;
        EXPECT_EQ(checkpoint_idle_fingerprint(after) != checkpoint_idle_fingerprint(before), c.is_change) << c.pointer;
    }
}

}
}
