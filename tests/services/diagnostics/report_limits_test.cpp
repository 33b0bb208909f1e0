/*
 * Drives two limiters of diagnostic messages through admission, repetition, exhausted budget and
 * clock changes. Time is an argument of each call, so the tests need no clock and no waiting. An
 * admission answers with a decision and a count of what was withheld, and the snapshot shows the
 * counters behind those answers. Calls on one limiter build on each other, so the order within a
 * test matters.
 */
#include "services/diagnostics/report_limits.hpp"
#include <gtest/gtest.h>

namespace tarnivel::diagnostics {
namespace {

// Unix time in milliseconds. It is unsigned and large, so that start minus a whole day still does
// not wrap below zero.
constexpr std::uint64_t start = 1'750'000'000'000;

std::string said(const LimiterDecision& decision) {
    return fmt::format("{} {}", decision.decision, decision.suppressed);
}

// The five seconds run from the accepted message and repetitions do not extend them: 4999 is still
// folded, 5000 passes. The 3 that comes with it counts the calls at 1000, 4999 and -10.
TEST(ReportLimits, FoldRepetitionsOfPages) {
    RendererDiagnosticLimiter limiter;
    const auto admit = [&](std::uint64_t after) {
        return said(limiter.admit_renderer_diagnostic("main", "core", "a", start + after));
    };
    EXPECT_EQ(admit(0), "accepted 0");
    EXPECT_EQ(admit(1000), "duplicate_suppressed 1");
    EXPECT_EQ(admit(4999), "duplicate_suppressed 2");
    // Subtracting the accepted time from this earlier one would wrap to a huge unsigned age and
    // end the folding too soon.
    EXPECT_EQ(said(limiter.admit_renderer_diagnostic("main", "core", "a", start - 10)), "duplicate_suppressed 3")
        << "the clock went back";
    EXPECT_EQ(admit(5000), "accepted 3");
    // Five seconds after the second acceptance, with nothing withheld in between, so the count has
    // started again at 0.
    EXPECT_EQ(admit(10'000), "accepted 0");
}

TEST(ReportLimits, LetTwentyOfEachKindThroughInAMinute) {
    RendererDiagnosticLimiter limiter;
    EXPECT_EQ(limiter.snapshot()["surfaces"], Json::object());
    // Each text differs, so what runs out here is the budget and not the patience with
    // repetitions.
    for (int i = 0; i < 20; ++i)
        EXPECT_TRUE(limiter.admit_renderer_diagnostic("main", "core", std::to_string(i), start).accepted());
    // The budget belongs to one category of one surface: core is used up, while media still passes
    // on the next line.
    EXPECT_EQ(said(limiter.admit_renderer_diagnostic("main", "core", "21", start + 1)), "rate_limited 1");
    EXPECT_TRUE(limiter.admit_renderer_diagnostic("main", "media", "21", start + 2).accepted());
    const Json main = limiter.snapshot()["surfaces"]["main"];
    EXPECT_EQ(main["acceptedTotal"], 21);
    EXPECT_EQ(main["rateLimited"], 1);
    // The first core message came at start and the first media message at start + 2. The surface
    // reports the later one.
    EXPECT_EQ(main["windowStartedAtUnixMs"], start + 2);
    EXPECT_EQ(main["buckets"]["core"]["acceptedInWindow"], 20);
    EXPECT_TRUE(limiter.admit_renderer_diagnostic("main", "core", "21", start + 60'000).accepted());
    // A clock that was set back by a day silences nobody for that day.
    EXPECT_EQ(said(limiter.admit_renderer_diagnostic("main", "core", "22", start - 86'400'000)), "accepted 0");
    // The step back began a new window. Had the old one gone on, the message accepted at start +
    // 60'000 would be counted here too.
    EXPECT_EQ(limiter.snapshot()["surfaces"]["main"]["buckets"]["core"]["acceptedInWindow"], 1);
}

TEST(ReportLimits, LetTwelveLogLinesThroughWhateverTheySay) {
    MayhemDiagnosticLogLimiter limiter;
    const auto admit = [&](std::string_view category, std::string_view what, std::uint64_t after) {
        return said(limiter.admit_mayhem_diagnostic_log(category, what, start + after));
    };
    EXPECT_EQ(admit("failure", "a", 0), "accepted 0");
    // Exactly 5000 ms is still a repetition here, unlike in the renderer's limiter, where it is
    // accepted.
    EXPECT_EQ(admit("failure", "a", 5000), "duplicate_suppressed 1");
    // Adds a withheld line without asking for admission, so the next accepted line reports 2.
    limiter.count_mayhem_log_suppression("failure", "a", start + 5000);
    EXPECT_EQ(admit("failure", "a", 5001), "accepted 2");
    // With the two failure lines accepted above this makes twelve. The budget is shared by all
    // categories, so the next failure is refused.
    for (int i = 0; i < 10; ++i) EXPECT_EQ(admit("observation", std::to_string(i), 6000), "accepted 0");
    EXPECT_EQ(admit("failure", "b", 6001), "rate_limited 1");
    const Json state = limiter.snapshot();
    // Failure a, ten observations and failure b: a text refused for the rate is remembered as
    // well.
    EXPECT_EQ(state["activeFingerprints"], 12);
    EXPECT_EQ(state["duplicateSuppressed"], 2);
    // 500 different texts must not let the memory of fingerprints grow without bound.
    for (int i = 0; i < 500; ++i) admit("flood", std::to_string(i), 7000);
    EXPECT_LE(limiter.snapshot()["activeFingerprints"].as_i64().value(), 128);
}

}
}
