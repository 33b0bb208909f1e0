/*
 * Checks how one reading of the screen becomes an evidence record. A usable reading is copied in
 * without its bulky parts, while any other leaves a record that gives just the status and the
 * reason. The tests start from the same complete reading and change its status or times.
 */
#include "services/evidence/visual_evidence_record.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::evidence {
namespace {

// Fixed, so that ages come out exact, and large enough for the unsigned subtractions below.
constexpr std::uint64_t now = 1'000'000;

VisualEvidenceInput reading(std::string_view status) {
    // Has what must not get through: a source of its own, "raw" at the top and "frames" deep
    // inside a hero.
    return {.observation = parsed(R"({"camera_lane": "mid", "source": "?", "heroes": [{"deep": {"frames": 1, "id": 2}}],
                                      "raw": "picture"})"),
            .lane_pressure = parsed(R"({"raw": 1})"),
            .source_status = " running ",
            .status = status,
            .reason = " why ",
            .source_frame_id = " 41 ",
            .observed_at_ms = now - 30,
            .captured_at_ms = now - 10'030,
            .generated_at_ms = now};
}

TEST(VisualEvidenceRecord, HoldsWhatWasSeenButNoPictures) {
    const Json record = build_visual_evidence_record(reading("ready"));
    EXPECT_EQ(record["availability"]["status"], Json("ready"));
    // A reason was given, but a ready record has no use for it.
    EXPECT_EQ(record["availability"]["reason"], Json());
    EXPECT_EQ(record["evidence_id"], Json("ostrel:41:ready"));
    EXPECT_EQ(record["source"], Json("ostrel_sidecar"));
    EXPECT_EQ(record["source_status"], Json("running"));
    EXPECT_EQ(record["camera_lane"], Json("mid"));
    EXPECT_EQ(record["heroes"], parsed(R"([{"deep": {"id": 2}}])"));
    EXPECT_FALSE(record.contains("raw"));
    // "raw" is dropped from the observation but kept here, where it is a value like others.
    EXPECT_EQ(record["lane_pressure"], parsed(R"({"raw": 1})"));
    EXPECT_EQ(record["ageMs"], Json(30));
    EXPECT_EQ(record["sourceCapturedAtMs"], Json(now - 10'030)) << "ten seconds before";

    VisualEvidenceInput late = reading("ready");
    // Now captured 10,001 ms before it was observed, one more than allowed, so the time is left
    // out.
    --*late.captured_at_ms;
    EXPECT_FALSE(build_visual_evidence_record(std::move(late)).contains("sourceCapturedAtMs"));
}

TEST(VisualEvidenceRecord, SaysWhyThereIsNothing) {
    // The status is compared exactly: "READY" isn't "ready" and falls back to unavailable.
    for (const auto& [status, expected] : {std::pair("degraded", "degraded"), {"READY", "unavailable"}}) {
        const Json record = build_visual_evidence_record(reading(status));
        EXPECT_EQ(
            record["availability"],
            changed(parsed(R"({"reason": "why", "usable": false, "sourceAvailable": false, "source_available": false,
                                     "qualityAccepted": false, "quality_accepted": false})"),
                    fmt::format(R"({{"status": "{}"}})", expected)));
        for (const char* seen : {"camera_lane", "lanePressure", "sourceCapturedAtMs"})
            EXPECT_FALSE(record.contains(seen)) << status << " " << seen;
    }
    // Ready without an observation is still unavailable. Lacking a frame id, the record is named
    // after the game time with three decimals, and below, lacking both, "no-frame".
    const Json blank = build_visual_evidence_record({.status = "ready", .source_game_time_sec = 12.5});
    EXPECT_EQ(blank["evidenceId"], Json("ostrel:game-12.500:unavailable"));
    EXPECT_EQ(blank["availability"]["reason"], Json("normalized_evidence_unavailable"));
    EXPECT_EQ(build_visual_evidence_record({})["evidenceId"], Json("ostrel:no-frame:unavailable"));
}

}
}
