/*
 * Feeds made-up frames to ingest_bound_frame on a running sidecar and checks which events are
 * told, which frames the state keeps and what health() reports. Frames get their stamps from the
 * fake clock, so a test advances it to make the next frame newer. A degraded or out-of-order frame
 * empties stable_frame, while raw_frame can stay filled. take_in clears told first, so an
 * expectation on it covers a single intake.
 */
#include "services/sidecar/frame_ingest.hpp"
#include <gmock/gmock.h>
#include "services/sidecar/running_sidecar.hpp"

namespace tarnivel::sidecar {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct FrameIngest : testing::Test, RunningSidecar {
    FrameIngest() {
        const auto state = core.state.lock();
        state->status = "running";
        state->wanted = state->external = true;
    }

    // A frame that was taken just now, with these members besides
    Json frame(const char* more = "{}") {
        const std::uint64_t now_ms = clock.unix_ms_u64();
        Json document = parsed(more);
        // Instance and generation are fixed and the rest is the clock's present value. Two frames
        // made without advancing the clock are therefore the same observation, unless more
        // overrides a stamp.
        const Json::Field stamps[] = {{"frame_id", now_ms},     {"captureStartedAtMs", now_ms},
                                      {"capturedAtMs", now_ms}, {"sourceInstanceId", "a"},
                                      {"sourceGeneration", 1},  {"observationSeq", now_ms}};
        for (const auto& [key, value] : stamps)
            if (!document.contains(key)) document.set(key, value);
        return document;
    }
    void take_in(Json document, const MatchContextBinding& binding = {}) {
        told.clear();
        ingest_bound_frame(core, std::move(document), binding, run());
    }
    Json health() { return core.health(); }
    // The returned guard is a temporary in these tests, so the lock is released at the end of the
    // statement and isn't held during take_in.
    auto state() { return core.state.lock(); }
};

TEST_F(FrameIngest, TellsOfANewFrameOnce) {
    const Json seen = frame(R"({"heroes": [{"id": "h", "nameplate_identity": {}}], "minimapSighting": {}})");
    take_in(seen);
    EXPECT_THAT(told, ElementsAre("ostrel-state", "ostrel-health"));
    EXPECT_TRUE(core.observed.take());
    EXPECT_EQ(health()["visual_ready"], Json(true));
    const Json hero = state()->stable_frame["heroes"][0];
    EXPECT_FALSE(hero.contains("nameplate_identity"));
    EXPECT_EQ(hero["level_identity"]["reason"], Json("missing_official_context"));
    EXPECT_FALSE(state()->raw_frame.contains("minimapSighting"));

    // The same document again is no new observation: health is still told, but the state event and
    // the observed signal stay away.
    take_in(seen);
    EXPECT_THAT(told, ElementsAre("ostrel-health"));
    EXPECT_FALSE(core.observed.take());

    clock.advance(1201ms);
    EXPECT_EQ(health()["visual_ready"], Json(false));
    EXPECT_EQ(health()["visual_evidence_reason"], Json("no_fresh_stable_frame"));
}

TEST_F(FrameIngest, ADegradedFrameClearsWhatWasStable) {
    take_in(frame());
    clock.advance(250ms);
    // The first warning becomes the reason, trimmed and in lower case.
    take_in(frame(R"({"degraded": true, "warnings": [" OCR_low_confidence "]})"));
    EXPECT_EQ(health()["visual_evidence_status"], Json("degraded"));
    EXPECT_EQ(health()["visual_evidence_reason"], Json("ocr_low_confidence"));
    EXPECT_TRUE(state()->stable_frame.is_null());
    EXPECT_FALSE(state()->raw_frame.is_null());

    // The clock hasn't moved since the degraded frame, so this one carries equal stamps. Recovery
    // needs a strictly newer frame, which the next 250 ms provide.
    Json old = frame();
    take_in(old);
    EXPECT_EQ(health()["last_error"], Json("stale_quality_recovery_frame"));
    clock.advance(250ms);
    take_in(frame());
    EXPECT_EQ(health()["visual_evidence_status"], Json("ready"));
    EXPECT_EQ(log.count("ostrel visual quality recovered"), 1);
}

TEST_F(FrameIngest, AfterAFailureOnlyNewerFramesCount) {
    const Json old = frame();
    take_in(old);
    mark_source_unavailable(*state(), "timed_out");
    take_in(old);
    EXPECT_EQ(health()["last_error"], Json("stale_recovery_frame"));
    EXPECT_EQ(health()["visual_evidence_status"], Json("unavailable"));
    clock.advance(250ms);
    take_in(frame());
    EXPECT_EQ(health()["visual_evidence_status"], Json("ready"));
    EXPECT_EQ(health()["last_error"], Json());
}

TEST_F(FrameIngest, AClockThatIsSetBackHidesNothing) {
    take_in(frame());
    take_in(frame(R"({"frame_id": 1, "degraded": true})"));
    // By its stamps the next frame is an hour older than the degraded one, yet it must still bring
    // the source back to ready.
    clock.set_unix_ms(clock.unix_ms() - 3'600'000);
    take_in(frame());
    EXPECT_EQ(health()["visual_evidence_status"], Json("ready"));
}

TEST_F(FrameIngest, WhatCameTooLateChangesNothing) {
    const SidecarRun old = run();
    // The reset begins another run, so the copy taken above now names a finished one.
    state()->freshness.reset();
    ingest_bound_frame(core, frame(), {}, old);
    EXPECT_THAT(told, IsEmpty());
    EXPECT_TRUE(state()->raw_frame.is_null());

    // The frame is captured 1 ms before the resume time and is dropped. After advancing 1 ms both
    // are equal, which is enough.
    state()->resumed_at_ms = clock.unix_ms_u64() + 1;
    take_in(frame());
    EXPECT_THAT(told, IsEmpty()) << "taken before the pause ended";
    clock.advance(1ms);
    take_in(frame());
    EXPECT_FALSE(state()->raw_frame.is_null());
}

TEST_F(FrameIngest, AnOldFrameClearsTheStableOne) {
    take_in(frame());
    // Another id with the same sequence number and times is neither the known frame nor a newer
    // one.
    take_in(frame(R"({"frame_id": "other"})"));
    EXPECT_TRUE(state()->stable_frame.is_null());
    EXPECT_EQ(health()["last_error"], Json("invalid_or_old_observation_cursor"));
    EXPECT_EQ(health()["status"], Json("running"));
}

TEST_F(FrameIngest, ThePracticeToolHasNoOthers) {
    take_in(frame(R"({"teammate_hud": {}, "minimap_champions": [], "minions": []})"), {.practice = true});
    EXPECT_FALSE(state()->raw_frame.contains("teammate_hud"));
    EXPECT_FALSE(state()->raw_frame.contains("minimap_champions"));
    EXPECT_TRUE(state()->raw_frame.contains("minions"));
}

}
}
