/*
 * Takes frames into a running sidecar's state and checks the observation that a coach gets from
 * the latest one. The fixture first marks the sidecar as running, then take_in stamps a frame with
 * the test clock and ingests it, and seen asks for the record. Moving the clock between the two
 * makes a frame old without waiting.
 */
#include "services/sidecar/coach_observation.hpp"
#include <gtest/gtest.h>
#include "services/sidecar/frame_ingest.hpp"
#include "services/sidecar/running_sidecar.hpp"

namespace tarnivel::sidecar {
namespace {

struct CoachObservation : testing::Test, RunningSidecar {
    CoachObservation() {
        const auto state = core.state.lock();
        state->status = "running";
        state->wanted = state->external = true;
    }
    void take_in(const char* frame) {
        const std::uint64_t taken_ms = clock.unix_ms_u64();
        Json document = parsed(frame);
        // All four stamps get the same number, so the frame's id is its time. That is why
        // sourceFrameId is expected to be taken_ms as text.
        for (std::string_view stamp : {"frame_id", "captureStartedAtMs", "capturedAtMs", "observationSeq"})
            document.set(stamp, taken_ms);
        document.set("sourceInstanceId", "a");
        document.set("sourceGeneration", 1);
        ingest_bound_frame(core, std::move(document), {}, run());
    }
    // Vi is in the team given here, so her place on the minimap comes out as ally although the
    // frame names no team for her.
    Json seen() { return coach_observation(core, "ahri", parsed(R"({"myTeam": ["Vi"]})")); }
};

TEST_F(CoachObservation, ComesFromAFreshFrame) {
    take_in(R"({"minions": [{"lane_region": "mid", "team": "ally"}], "minimap_champions": [{"champion": "Vi"}]})");
    const std::uint64_t taken_ms = clock.unix_ms_u64();
    clock.advance(100ms);
    const Json record = seen();
    EXPECT_EQ(record["availability"]["usable"], Json(true));
    EXPECT_EQ(record["sourceFrameId"], Json(std::to_string(taken_ms)));
    EXPECT_EQ(record["observedAtMs"], Json(taken_ms));
    EXPECT_EQ(record["sourceInstanceId"], Json("a"));
    EXPECT_EQ(record["minimap_positions"][0]["team"], Json("ally"));
    EXPECT_EQ(record["lanePressure"]["mid"]["frame_age_ms"], Json(100));

    // The frame is now 100 + 1101 = 1201 ms old and no longer fresh. The record still says when it
    // was observed but leaves the positions out.
    clock.advance(1101ms);
    const Json old = seen();
    EXPECT_EQ(old["availability"]["usable"], Json(false));
    EXPECT_EQ(old["availability"]["reason"], Json("no_fresh_stable_frame"));
    EXPECT_FALSE(old.contains("minimap_positions"));
    EXPECT_EQ(old["observedAtMs"], Json(taken_ms));
}

TEST_F(CoachObservation, SaysThatAFrameIsOfNoUse) {
    // The clock doesn't move here, so the frame is refused for being degraded and not for its age.
    take_in(R"({"degraded": true, "minimap_champions": [{"champion": "Vi"}]})");
    const Json record = seen();
    EXPECT_EQ(record["availability"]["status"], Json("degraded"));
    EXPECT_EQ(record["availability"]["reason"], Json("degraded_frame"));
    EXPECT_FALSE(record.contains("minimap_positions"));
}

}
}
