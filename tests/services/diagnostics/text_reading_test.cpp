/*
 * Checks how failures and observations of text recognition are folded into a bounded timeline, and
 * which of them reach the log. The timeline merges equal reports that follow closely, keeps the
 * slowest beside the latest and counts everything. The reading on top of it passes what is news
 * through a log limiter. Times are given with each report, and the log is captured in memory.
 */
#include "services/diagnostics/text_reading.hpp"
#include <gtest/gtest.h>
#include <limits>
#include "support/captured.hpp"

namespace tarnivel::diagnostics {
namespace {

constexpr std::uint64_t start = 1'750'000'000'000;

// By default a single attempt that succeeded. A list with a failed attempt before a good one
// describes a capture that had to fall back.
OcrCaptureEvidence capture(double ms, std::vector<CaptureAttempt> attempts = {{"wgc_window", 2, {}}}) {
    return {.operation = "offer",
            .backend_preference = "wgc_window",
            .report = {.attempts = std::move(attempts), .total_ms = ms},
            .target = CaptureTarget{.client = {0, 0, 1920, 1080}}};
}
// The number of cards tells observations apart, so seen(1) and seen(2) are different events. The
// time taken does not.
OcrObservationReport seen(std::uint64_t cards, std::optional<double> ms = 20) {
    return {
        .stage = "publish", .panel_status = "visible", .total_ms = ms, .recognised = cards, .captures = {capture(3)}};
}

// The span runs from the last report and not from the first: 5011 comes 5001 ms after the one at
// 10 and begins a new event. Counted from the report at 5000 it would still be folded.
TEST(OcrTimeline, FoldsWhatRepeatsWithinFiveSeconds) {
    OcrTimeline timeline;
    const OcrFailureReport failure{.stage = "capture", .code = "black_frame"};
    EXPECT_TRUE(timeline.record_failure(failure, start));
    EXPECT_FALSE(timeline.record_failure(failure, start + 5000));
    EXPECT_FALSE(timeline.record_failure(failure, start + 10)) << "the clock went back";
    EXPECT_TRUE(timeline.record_failure(failure, start + 5011));
    Json state = timeline.snapshot();
    ASSERT_EQ(state["recent"].size(), 2u);
    EXPECT_EQ(state["recent"][0]["repeatCount"], 3);
    // Counts every report, so three folded ones and the new event make four.
    EXPECT_EQ(state["failureCount"], 4);
    // This failure came without a capture, which shows as null and an empty list and not as a time
    // of 0.
    EXPECT_TRUE(state["recent"][0]["peakCaptureTimingMs"].is_null() && state["recent"][0]["captureEvidence"].empty());

    // The list holds 32 events, so the two failures and seen(0) are pushed out and seen(5) is
    // still there to be repeated.
    for (std::uint64_t i = 0; i < 33; ++i) timeline.record_observation(seen(i), start + 6000);
    EXPECT_FALSE(timeline.record_observation(seen(5), start + 6001));
    state = timeline.snapshot();
    EXPECT_EQ(state["recent"].size(), 32u);
    EXPECT_EQ(state["recent"][31]["recognizedCount"], 5) << "what repeats is the newest again";
}

TEST(OcrTimeline, KeepsTheSlowestAndTheLatest) {
    OcrTimeline timeline;
    const double no_number = std::numeric_limits<double>::quiet_NaN();
    // One event three times. The peak stays at 90, and the latest time becomes null because a NaN
    // is not a measurement.
    for (const std::optional<double> ms : {std::optional(20.0), std::optional(90.0), std::optional(no_number)})
        timeline.record_observation(seen(3, ms), start + 1);
    const Json event = timeline.snapshot()["lastObservation"];
    EXPECT_EQ(event["peakTotalTimingMs"], 90.0);
    EXPECT_TRUE(event["totalTimingMs"].is_null());
    EXPECT_EQ(timeline.snapshot()["slowestObservation"]["totalTimingMs"], 90.0);
    EXPECT_EQ(event["captureEvidence"][0]["clientSize"]["width"], 1920);

    auto recovered = seen(3);
    // The cards are the same as before, but the first attempt gave a black frame and the second
    // succeeded. The way to the picture is part of what is compared, so this is a new event.
    recovered.captures = {capture(50, {{"wgc_window", 2, CaptureStatus::black_frame}, {"bitblt_client_dc", 1, {}}})};
    recovered.unknown_titles = {{1, "Ann's card"}};
    EXPECT_TRUE(timeline.record_observation(recovered, start + 2)) << "another way led to the picture";
    const Json degraded = timeline.snapshot()["lastObservation"];
    EXPECT_EQ(degraded["kind"], "degraded_success");
    EXPECT_EQ(degraded["captureEvidence"][0]["attempts"][0]["code"], "black_frame");
    // Titles can hold a player's words, so a snapshot has to ask for them explicitly.
    EXPECT_FALSE(degraded.contains("unknownTitles"));
    EXPECT_EQ(timeline.snapshot(true)["lastObservation"]["unknownTitles"][0]["slotIndex"], 1);
    EXPECT_EQ(timeline.snapshot()["slowestCapture"]["peakCaptureTimingMs"], 50.0);
}

TEST(TextReading, LogsWhatIsNews) {
    test::CapturedLog log;
    TextReading reading;
    const OcrFailureReport failure{.stage = "recognizer", .code = "inference_failed"};
    // The second report is folded and the third is logged, carrying the one that was held back.
    for (const std::uint64_t after : {0, 10, 5011}) reading.record_mayhem_ocr_failure(failure, start + after);
    EXPECT_EQ(log.count("WARN dodoze RUR diagnostic failure"), 2);
    EXPECT_EQ(log.count("suppressed_since_last=1"), 1);
    // Each substring is a different code, so nothing is folded. Two lines were logged before, so
    // ten of these pass and two are refused.
    for (std::uint64_t i = 0; i < 12; ++i)
        reading.record_mayhem_ocr_failure({.stage = "a", .code = std::string_view("abcdefghijkl").substr(i)},
                                          start + 5012);
    EXPECT_EQ(log.count("dodoze RUR diagnostic failure"), 12);
    EXPECT_EQ(reading.snapshot()["releaseLogLimiter"]["rateLimited"], 2);
    // About 65 seconds later the budget has come back and the log takes a line again.
    reading.record_mayhem_ocr_observation(seen(1), start + 70'000);
    EXPECT_EQ(log.count("recognition_state=visible_partial"), 1);
}

}
}
