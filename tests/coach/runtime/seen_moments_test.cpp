/*
 * Covers what the coach gathers around the game's own data: the lane the camera looks at, the live
 * context and the forwarding of sightings. The evidence functions are called on plain documents.
 * The context is built from a snapshot passed in, the bridge's match documents, the settings and
 * the live state, so its test fills those first.
 */
#include <gmock/gmock.h>
#include "coach/runtime/coach_live_context.hpp"
#include "coach/runtime/running_coach.hpp"
#include "coach/runtime/sighting_forwarder.hpp"
#include "services/bridge/match_documents.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(CoachLiveContext, TheCamerasLaneComesFromTheFirstWhoKnowsIt) {
    struct Case {
        const char *context, *lane, *source;
    };
    // jungleRuntimeEvidence counts first, also when it lies inside runtimeEvidence: in the third
    // case its camera view says bot and wins over the mid of the inspection outside it. Within one
    // level the inspection goes before the view. Both spellings of the keys are read, and a blank
    // source, as in the second case, is replaced by a name for the place where the lane was found.
    const Case cases[] = {
        {R"({"jungleRuntimeEvidence": {"cameraLaneInspection": {"lane": "top", "source": "minimap"}}, "cameraView": {"lane": "mid"}})",
         "top", "minimap"},
        {R"({"jungle_runtime_evidence": {"camera_lane_inspection": {"lane": "top", "source": " "}}})", "top",
         "runtime_cache_camera_lane_inspection"},
        {R"({"runtimeEvidence": {"jungleRuntimeEvidence": {"cameraView": {"lane": "bot"}}, "cameraLaneInspection": {"lane": "mid"}}})",
         "bot", "runtime_cache_camera_view"},
        {R"({"runtimeEvidence": {"cameraLaneInspection": {"lane": "mid"}}})", "mid",
         "runtime_cache_camera_lane_inspection"},
        {R"({"jungleRuntimeEvidence": {"x": 1}, "currentLane": "mid"})", "mid", "runtime_cache_camera_view"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(jungle_runtime_evidence(parsed(c.context)), (CameraLaneEvidence{c.lane, c.source})) << c.context;
    // Evidence without a lane gives nothing, whereas the last case above still found one in
    // currentLane.
    EXPECT_EQ(jungle_runtime_evidence(parsed(R"({"jungleRuntimeEvidence": {"x": 1}})")), std::nullopt);
    EXPECT_EQ(jungle_runtime_evidence(Json()), std::nullopt);
    EXPECT_EQ(camera_view_evidence(parsed(R"({"camera_view": {"lane": "mid"}})")),
              (CameraLaneEvidence{"mid", "ostrel_minimap_camera_box"}));
    EXPECT_EQ(camera_view_evidence(Json()), std::nullopt);
}

TEST(CoachLiveContext, TellsWhatTheGameKnowsWithoutAnythingElse) {
    RunningCoach coach;
    coach.snapshot = parsed(R"({"gameData": {"gameTime": 612.5}, "activePlayer": {"summonerName": "Me"},
        "allPlayers": [{"summonerName": "Me", "team": "ORDER", "championName": "Vi", "position": "JUNGLE"}]})");
    coach.bridge.area<bridge::MatchDocuments>().lock()->runtime_evidence = parsed(R"({"cameraView": {"lane": "mid"}})");
    // The stamp is the time of the standing clock, so the evidence has an age of zero when the
    // context is built.
    coach.bridge.area<bridge::MatchDocuments>().lock()->runtime_evidence_received_at_ms = coach.clock.unix_ms_u64();
    coach.live.lock()->quests.current_quest_plan = parsed(R"({"laneMatchupPrior": {"x": 1}})");

    // The game time expected below is 612.5 from this snapshot, not the 600 that RunningCoach
    // keeps for its ticks.
    const auto told = std::make_shared<const live_client::LiveClientSnapshot>(coach.snapshot);
    const CoachLiveContext context = build_coach_live_context(coach.services, coach.live, told);
    EXPECT_EQ(context.match().own_champion(), "vi");
    EXPECT_EQ(context.game_time, 612.5);
    EXPECT_TRUE(context.sidecar_observation.is_null());
    EXPECT_TRUE(context.map_position_evidence.is_null());
    EXPECT_EQ(context.camera_evidence->lane, "mid");
    EXPECT_EQ(context.lane_meta["teamPowerContext"]["reason"], "team_power_context_missing");
    EXPECT_EQ(context.lane_matchup_prior["x"], 1);

    // The camera evidence is still stored and just as fresh; smooth mode alone takes it out of the
    // context.
    coach.settings.store_setting_value("activeVisualConfig", parsed(R"({"smoothModeEnabled": true})")).value();
    EXPECT_EQ(build_coach_live_context(coach.services, coach.live, told).camera_evidence, std::nullopt);
}

TEST(SightingForwarder, NothingIsLearnedWhereNothingWasSeen) {
    RunningCoach coach;
    EXPECT_FALSE(forward_sidecar_sightings(coach.services, coach.live));
    // The first call had no context at all. With one in place the missing sighting is what makes
    // the call refuse, and it must not leave a pending entry behind.
    coach.live.lock()->forwarding.context =
        std::make_shared<SightingContext>(SightingContext{.match = live_match(coach.snapshot),
                                                          .client_context = std::make_shared<const Json>(),
                                                          .taken_at_ms = coach.clock.unix_ms_u64(),
                                                          .game_key = "7",
                                                          .role = MatchRole::mid});
    EXPECT_FALSE(forward_sidecar_sightings(coach.services, coach.live)) << "nothing was seen";
    EXPECT_FALSE(coach.live.lock()->forwarding.pending);
}

}
}
