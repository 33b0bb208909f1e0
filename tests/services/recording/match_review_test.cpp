/*
 * Covers what a review of a recorded match gets to work with: its scenes and video, the montages
 * and clips cut from them, and what the minimap showed. Recordings are put on disk by a running
 * recorder or by hand and then looked up by the number of the match. One match may lie in several
 * recordings, so some tests check which of them answers for which moment. Others check that old or
 * missing values are mended while reading and that doubtful ones are left out.
 */
#include <gmock/gmock.h>
#include <fstream>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/history/recorded_games.hpp"
#include "services/recording/lookup/match_artifacts.hpp"
#include "services/recording/lookup/minimap_perspective.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/montage/montage_job.hpp"
#include "services/recording/montage/scene_clip.hpp"
#include "services/recording/running_recorder.hpp"
#include "support/recording/made_video.hpp"
#include "support/recording/written_recording.hpp"

namespace tarnivel::recording {
namespace {

using testing::EndsWith;
using testing::IsEmpty;
using testing::SizeIs;

// What reviews of a recorded match are given
struct MatchReview : RunningRecorder {
    // The folder is asked for while the session still runs. One more tick follows the end of the
    // match and has to succeed before the recording is used.
    fs::path record() {
        play_on(5);
        fs::path recording = recorder().session().value().folder;
        end_match();
        EXPECT_TRUE(tick());
        return recording;
    }
    static void change(const fs::path& document, std::string_view place, Json value) {
        replace_json(document, changed_at(read_json(document).value(), place, std::move(value))).value();
    }
    static Json artifacts() { return recorded_match_artifacts(match_of_current_player(7001)); }

    // After a crash the match was filmed on, in another file: the first kill is in the red one, the second in the blue.
    std::vector<fs::path> record_in_two_parts() const {
        std::vector<fs::path> parts;
        for (const auto& [name, started, film_begins, colour] :
             {std::tuple("game_7001", 1000, 100, "red"), {"game_7001_resume_2000", 2000, 300, "blue"}}) {
            test::WrittenRecording part(root(), name, 7001,
                                        {settings::current_account_key(), settings::current_user_scope_key()},
                                        static_cast<std::uint64_t>(started));
            fs::create_directories(part.folder / "scenes");
            test::make_recorded_video(part.folder / "scenes" / playback_file_name, 50,
                                      fmt::format("color={}:s=320x180:r=10", colour));
            // The red film ends at 100 + 50 = 150 and gets only the kill at 125. The blue one,
            // from 300 to 350, gets both, so it lists a scene that it has no film of.
            for (const double kill : {125.0, 325.0})
                if (kill < film_begins + 50) part.add_scene("kill", kill);
            part.finish_with_video(film_begins);
            parts.push_back(part.folder);
        }
        return parts;
    }
};

// Three scenes are stored, but the kill at 125 is in both parts and has to come out once, with the
// red film.
TEST_F(MatchReview, EachSceneIsShownByThePartThatHasIt) {
    const std::vector<fs::path> parts = record_in_two_parts();
    const Json scenes = artifacts()["sceneIndex"]["scenes"];
    ASSERT_EQ(scenes.size(), 2u);
    for (const Json& scene : scenes.items()) {
        const fs::path& part = parts[scene["game_time"].as_f64() > 300 ? 1 : 0];
        EXPECT_THAT(std::string(text_of(scene["video_url"])), testing::HasSubstr("/" + part.filename().string() + "/"));
        EXPECT_GT(scene["video_seek_time"].as_f64().value_or(0), 0);
    }

    const Json minutes =
        read_live_history_window(Scope(), settings::current_account_key(), settings::current_user_scope_key(),
                                 parsed(R"({"gameId": 7001, "kind": "overview", "startMs": 0, "endMs": 600000})"))
            .value();
    const auto shows_from = [](const Json& windows) { return windows.at_pointer("/0/clockSegments/0/startSec"); };
    // The newer recording answers directly, from second 300; the one from before the crash is
    // listed apart, from 100.
    EXPECT_EQ(shows_from(minutes["alignedWindows"]), 300.0);
    ASSERT_EQ(minutes["earlierRecordings"].size(), 1u);
    EXPECT_EQ(shows_from(minutes["earlierRecordings"][0]["alignedWindows"]), 100.0);
}

TEST_F(MatchReview, AClipIsCutFromTheFilmThatHasItsScene) {
    record_in_two_parts();
    const RecordedMatch match = match_of_current_player(7001);
    // Comparing the red channel with the blue one still works if encoding shifts the pure colours
    // a little.
    const auto is_red = [](const fs::path& video, double second) {
        const std::vector<int> seen = test::colour(video, second);
        return seen.at(0) > seen.at(2);
    };
    // The later scene is asked for first, which shows that a montage follows the order of the
    // request, not of the match.
    const auto options = read_montage_options(parsed(R"({"sceneIds": ["scene_2", "scene_1"], "fullFight": false,
        "portrait": false, "blurChat": false, "crossfade": false, "mute": false, "showCaption": false})"));
    const fs::path montage = folder.path() / "montage.mp4";
    const auto made =
        run_montage_job(Scope(), find_video_tools(Scope()).value(),
                        {.clips = plan_montage_clips(find_match_playback(match).value(), {}, *options, true).value(),
                         .options = *options,
                         .file = montage,
                         .is_wanted = [] { return true; },
                         .report_progress = [](double) {}});
    ASSERT_TRUE(made) << made.error().text();
    // 2.5 falls in the first clip and 7.5 in the second; no crossfade blends their colours.
    EXPECT_FALSE(is_red(montage, 2.5));
    EXPECT_TRUE(is_red(montage, 7.5));

    for (const auto& [scene, expected] : {std::pair("scene_1", true), {"scene_2", false}}) {
        const Json clip = make_scene_clip(Scope(), match, scene, {}).value();
        const std::string_view address = text_of(clip["videoClip"]["dataUrl"]);
        // The Base64 text of a data URL follows its comma. Without a comma, npos + 1 would wrap to
        // 0 and the whole text would be decoded.
        const std::string video = from_base64(address.substr(address.find(',') + 1)).value();
        EXPECT_EQ(is_red(folder.write("clip.mp4", video), 1), expected) << scene;
    }
}

// The first recording ends up with scenes and a video, the second has telemetry alone. The first
// has to be chosen although it is older.
TEST_F(MatchReview, IsGivenTheRecordingThatShowsMost) {
    EXPECT_EQ(artifacts()["segments"], Json::array());
    play_on(5);
    const fs::path first = recorder().session().value().folder;
    // One step without telemetry splits the match, so that record() below starts a second
    // recording; ASSERT_NE makes sure that it did.
    settings.commit_setting_value("recordingPreferences", parsed(R"({"telemetryEnabled": false})")).value();
    play_on(1);
    settings.commit_setting_value("recordingPreferences", Json::object()).value();
    ASSERT_NE(record(), first);
    EXPECT_THAT(artifacts()["segments"].items(), SizeIs(2));
    EXPECT_EQ(artifacts()["sceneIndexReady"], Json(false)) << "telemetry alone shows no scenes";

    // The first one turns into one with scenes and a video.
    fs::create_directories(first / "scenes");
    test::make_recorded_video(first / "scenes" / playback_file_name, 2);
    fs::create_directories(first / "scene_frames");
    std::ofstream(first / "scene_frames/a b.png") << "picture";
    const fs::path scenes = first / session_files::scene_index;
    const std::string folder_name = first.filename().string();
    // Each of the three documents holds the mode. The source index keeps it under the name of the
    // folder, hence the longer path.
    for (const fs::path& document : {first / session_files::manifest, scenes, root() / source_index_name}) {
        const bool is_index = document == root() / source_index_name;
        change(document, is_index ? "/sessions/" + folder_name + "/sessionMode" : "/sessionMode", "recording");
    }
    change(scenes, "/playback_video",
           parsed(R"({"ready": true, "path": "scenes/full_match_playback.mp4", "url": "x"})"));
    change(scenes, "/summary/video_ready", true);
    // The first scene has its picture but no verified clock, the second a verified clock but no
    // picture any more, and the path of the third leads out of the recording. Their stored
    // addresses are old and mustn't be passed on.
    change(scenes, "/scenes", parsed(R"([
        {"representative_frame_path": "scene_frames/a b.png", "representative_frame_t": 3, "video_url": "old"},
        {"representative_frame_path": "scene_frames/gone.png", "representative_frame_url": "old",
         "representative_frame_clock_verified": true, "representative_frame_t": 4, "retentionState": "EXPIRED"},
        {"representative_frame_path": "../../../settings.json"}])"));

    const Json found = artifacts();
    EXPECT_EQ(found["sceneIndexPath"], Json(scenes.string()));
    EXPECT_EQ(found["videoReady"], Json(true));
    EXPECT_EQ(found["sceneCount"], Json(3));
    EXPECT_THAT(std::string(text_of(found.at_pointer("/sceneIndex/playback_video/url"))),
                EndsWith(folder_name + "/scenes/full_match_playback.mp4"));
    const Json& shown = found["sceneIndex"]["scenes"];
    EXPECT_THAT(std::string(text_of(shown[0]["representative_frame_url"])), EndsWith("/scene_frames/a%20b.png"));
    // Nothing verified the clock of this picture, so its stored time, 3, is withheld as null.
    EXPECT_EQ(shown[0]["representative_frame_time_status"], Json("unknown"));
    EXPECT_TRUE(shown[0]["representative_frame_t"].is_null());
    EXPECT_FALSE(shown[0].contains("video_url")) << "the video doesn't show it";
    EXPECT_EQ(shown[1]["frame_status"], Json("expired"));
    // The path of the lost picture survives under another name, and its time stays because the
    // clock was verified.
    EXPECT_EQ(shown[1]["representative_frame_planned_path"], Json("scene_frames/gone.png"));
    EXPECT_EQ(shown[1]["representative_frame_t"], Json(4));
    EXPECT_FALSE(shown[1].contains("representative_frame_url"));
    EXPECT_FALSE(shown[2].contains("representative_frame_url")) << "it lies elsewhere";
    EXPECT_EQ(read_json(scenes)->at_pointer("/playback_video/url"), Json("x")) << "the file stays as it is";
}

// An index of schema 1.0 without an end gets one while it is read: the start plus the length of
// the video, 100 + 2 = 102. The start may be text.
TEST_F(MatchReview, EarlyRecordingsLearnWhenTheirVideoEnds) {
    const fs::path index = folder.path() / "s" / session_files::scene_index;
    fs::create_directories(index.parent_path());
    test::make_recorded_video(index.parent_path() / "video.mp4", 2);
    // The blank path has to be passed over to reach the one that names a file.
    const Json stored = parsed(R"({"schema_version": "1.0", "playback_video": {"ready": true, "start_game_time": "100"},
                                   "scenes": [{"video_path": " "}, {"video_path": "video.mp4"}]})");
    const auto end = [&](const Json& document) {
        replace_json(index, document).value();
        return read_present_scene_index(index)["playback_video"]["end_game_time"].as_f64().value_or(0);
    };
    EXPECT_NEAR(end(stored), 102, 0.2);
    // A newer schema or a negative start gets no end, which shows as 0 here. A stored end is kept,
    // even 7, which lies before the start.
    EXPECT_EQ(end(changed_at(stored, "/schema_version", "1.2")), 0);
    EXPECT_EQ(end(changed_at(stored, "/playback_video/start_game_time", -1)), 0);
    EXPECT_EQ(end(changed_at(stored, "/playback_video/end_game_time", 7)), 7);
}

// Eight samples give seven entries, since the one from map 12 is left out. The others stay in the
// timeline even if nothing could be seen in them.
TEST_F(MatchReview, IsToldWhatTheMinimapShowed) {
    record();
    const Json seen = parsed(R"({"gameId": 7001, "gameTime": 10.5, "mapContextV1": {"mapId": "11"},
        "minimapPositions": [{"estimated": true, "x": 1, "y": 1}],
        "visualEvidence": {"availability": {"usable": true, "status": "ready"}, "minimap": {}, "minimap_positions": [
            {"champion": "vi", "x": "1", "y": 2, "pixels": [1], "semantic": {"lane_code": "top", "other": 1}},
            {"champion": "nowhere"}]}})");
    const auto at = [&](std::string_view place, Json value) { return changed_at(seen, place, std::move(value)); };
    const Json nobody = at("/visualEvidence/minimap_positions", Json::array());
    Json crowd = Json::array();
    for (int i = 0; i < 20; ++i) crowd.push(parsed(R"({"x": 1, "y": 1})"));
    const std::vector<Json> samples = {
        seen,
        at("/minimapPositions", crowd),
        at("/visualEvidence/availability/usable", false),
        changed_at(nobody, "/visualEvidence/availability", parsed(R"({"usable": false, "status": " Bad GEOMETRY "})")),
        changed_at(changed_at(nobody, "/visualEvidence", {}), "/capabilities/ostrelCaptureTargetReady", false),
        changed_at(nobody, "/visualEvidence", {}),
        nobody,
        at("/mapContextV1/mapId", 12)};
    const Json told = recorded_minimap_perspective(7001, samples);
    const Json& timeline = told["timeline"];
    ASSERT_THAT(timeline.items(), SizeIs(7));
    // Only certain fields pass, so pixels and other are gone. The champion without coordinates and
    // the estimated position don't show either.
    EXPECT_EQ(timeline[0]["detections"],
              parsed(R"([{"champion": "vi", "x": "1", "y": 2, "semantic": {"lane_code": "top"}}])"));
    EXPECT_EQ(timeline[0]["game_time_ms"], Json(10'500));
    EXPECT_THAT(timeline[1]["detections"].items(), SizeIs(12));
    EXPECT_THAT(timeline[2]["detections"].items(), IsEmpty()) << "nothing vouches for what a useless frame shows";
    std::vector<std::string> status;
    for (const Json& sample : timeline.items()) status.emplace_back(text_of(sample["observation_status"]));
    // The fourth status is matched without regard to case and outer spaces. The last sample shows
    // nobody, which is still an observation.
    EXPECT_THAT(status, testing::ElementsAre("observed", "observed", "detector_unavailable", "geometry_invalid",
                                             "capture_unavailable", "detector_unavailable", "observed"));
    EXPECT_EQ(timeline[3]["source_health"]["availability_status"], Json("Bad GEOMETRY"));
    // 3 valid and 4 unavailable observations make up the seven entries, and 2 of the valid ones
    // have positions. Map 12 still counts among the maps found and makes the coordinates
    // unsupported_map.
    EXPECT_EQ(told["coverage"], parsed(R"({"allied_position_only_samples": 0, "coordinate_semantics_status":
        "unsupported_map", "detected_map_ids": [11, 12], "first_game_time": 10.5, "last_game_time": 10.5,
        "minimap_coordinates_ready": true, "observation_stream_ready": true, "unavailable_observation_samples": 4,
        "valid_observation_samples": 3, "valid_position_samples": 2})"));

    // Each refusal has its own reason: a number that no match has, a match without a recording,
    // and samples from map 12 alone.
    EXPECT_EQ(recorded_minimap_perspective(-5, samples)["reason"], Json("invalid_game_id"));
    EXPECT_EQ(recorded_minimap_perspective(5, samples)["reason"], Json("recording_source_index_missing"));
    EXPECT_EQ(recorded_minimap_perspective(7001, std::span(samples).last(1))["reason"],
              Json("no_summoners_rift_recording_samples"));
}

// An unusable picture may still show allies if its receipt vouches for them. The receipt here
// agrees with its picture in frame, time of capture and match, where 5 as text and as a number are
// the same.
TEST_F(MatchReview, WhereTheMapOnlyVouchesForAlliesNobodyElseIsShown) {
    record();
    const Json degraded = parsed(R"({"gameId": "7001", "mapContextV1": {"mapId": 11}, "visualEvidence": {
        "availability": {"usable": false, "status": "degraded"}, "sourceFrameId": "5", "sourceInstanceId": "i",
        "sourceGeneration": 1, "observationSeq": 2, "sourceCapturedAtMs": 1000, "observedAtMs": 1100,
        "minimapPositionReceipt": {"schemaVersion": "minimap_position_receipt_v1", "scope": "allied_positions_only",
            "reason": "central_panel_map_visible", "sourceFrameId": 5, "capturedAtMs": 1000, "gameId": "7001",
            "matchContextId": "m"},
        "minimap_positions": [
            {"champion": "a", "team": "ally", "confidence": 0.9, "x": 1, "y": 1},
            {"champion": "b", "team": "ally", "confidence": 0, "x": 1, "y": 1},
            {"champion": "c", "team": "enemy", "confidence": 0.9, "x": 1, "y": 1}]}})");
    // The second sample belongs to match 7002 but its receipt to 7001, so it shows nobody.
    const std::vector<Json> samples = {degraded, changed_at(degraded, "/gameId", 7002)};
    const Json timeline = recorded_minimap_perspective(7001, samples)["timeline"];
    // Only a is left: b is an ally without confidence and c an enemy.
    ASSERT_THAT(timeline[0]["detections"].items(), SizeIs(1));
    EXPECT_EQ(timeline[0]["observation_status"], Json("allied_positions_only"));
    EXPECT_THAT(timeline[1]["detections"].items(), IsEmpty());
}

}
}
