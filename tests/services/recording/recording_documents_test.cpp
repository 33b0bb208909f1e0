/*
 * Checks the documents that make up a recording: samples, side files, scenes, the manifest and the
 * diagnostic of a finished one. The fixture puts a session together by hand, without a recorder,
 * and the tests pass it to the functions that write or build a document. What they wrote is read
 * back from the disk and compared. The later tests deal with paths and videos: stored paths are
 * resolved against the folder a recording lies in now, and the scene index is brought into line
 * with the video that is really there.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/live_client_sample.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/scene_events.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "support/parsed.hpp"
#include "support/recording/made_video.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;

// The session's folder is only named here and not created, so a test that needs it on the disk
// makes it or calls something that does.
struct RecordingDocuments : testing::Test {
    RecordingDocuments() {
        session.id = "s1";
        session.folder = folder.path() / "game_7_s1";
        session.identity = {"tarnivel:a", "riot:me", 7};
        // The planned video lies below the session's folder, so the folder has to be set first.
        session.video = planned_playback_video(session.folder, "balanced");
    }
    Json written(std::string_view name) const { return read_json(session.file(name)).value(); }

    test::TemporaryFolder folder;
    RecordingSession session;
};

TEST_F(RecordingDocuments, ASampleComesBackWhole) {
    const Json snapshot = parsed(R"({"gameData":{"gameTime":123.4,"mapNumber":11},
        "activePlayer":{"championName":" Ahri ","fullRunes":{}},"allPlayers":[{"championName":"Ahri","runes":1}]})");
    live_client::LiveClientSnapshot look;
    look.document = snapshot;
    look.request_started_at_ms = 1000;
    // By the wall clock the request ended 600 ms before it began, so its length has to come from
    // the monotonic times: 110 - 70 = 40 ms.
    look.request_finished_at_ms = 400;  // the wall clock was set back meanwhile
    look.request_started_monotonic_ms = 70;
    look.request_finished_monotonic_ms = 110;
    const SampleEvidence evidence{.map_evidence = parsed(R"({"availability":{"usable":true},
        "minimap_positions":[{"champion":"Ahri","xy_valid":true,"pixels":[1]}]})")};
    const Json sample = build_live_client_sample(
        session, {.snapshot = look, .captured_at_ms = 2000, .join_skew_ms = 5, .segment_reason = "session_start"},
        evidence);
    EXPECT_EQ(sample["gameTimeMs"], 123'400);
    // The 40 ms of the request and the 5 ms of join_skew_ms.
    EXPECT_EQ(sample["timeV2"]["uncertaintyMs"], 45);
    EXPECT_EQ(sample["mapContextV1"]["mapProfileId"], "summoners_rift_11_v1");
    EXPECT_EQ(sample["capabilities"]["minimapCoordinates"], true);
    EXPECT_EQ(sample["runtimeEvidence"]["activeChampionName"], "Ahri");

    session.mode = CollectionMode::video_and_telemetry;
    ASSERT_TRUE(append_live_client_sample(session, sample));
    const Json line = parsed(read_file(session.file(session_files::samples)).value());
    EXPECT_EQ(line["sampleIndex"], 1);
    // The game's data stand in the packed payload and not openly in the line; decoding has to
    // bring back the very same sample.
    EXPECT_FALSE(line.contains("allGameData"));
    EXPECT_EQ(decode_stored_sample_row(line).value(), sample);

    // With true the sample is compacted before it is packed, so the runes and the pixels can't be
    // had back.
    const Json compact = decode_stored_sample_row(store_recording_sample(sample, true).value()).value();
    EXPECT_EQ(compact["allGameData"]["allPlayers"], parsed(R"([{"championName":"Ahri"}])"));
    EXPECT_EQ(compact["visualEvidence"]["minimap_positions"], parsed(R"([{"champion":"Ahri","xy_valid":true}])"));
    EXPECT_FALSE(compact.contains("minimapPositions")) << "it stands in the evidence already";
}

TEST_F(RecordingDocuments, DamagedSamplesAreRefused) {
    const Json stored = encode_recording_sample(parsed(R"({"gameId":7,"a":1})"), "recording-gzip-v1").value();
    // Each case spoils one place of a good row, and the message tells which step refused it. The
    // space in "a b" already fails as base64, while AAAA decodes to three zero bytes and fails as
    // gzip. In the last case the open field a also stands in the payload.
    const std::tuple<const char*, Json, const char*> cases[] = {
        {"/storageEncoding", "recording-gzip-v2", "unsupported telemetry storage encoding"},
        {"/telemetryGzipBase64", {}, "telemetry gzip payload is missing"},
        {"/telemetryGzipBase64", "a b", "invalid telemetry base64 payload"},
        {"/telemetryGzipBase64", "AAAA", "invalid telemetry gzip payload"},
        {"/a", 2, "telemetry payload contains a reserved field"}};
    for (const auto& [place, value, failure] : cases)
        EXPECT_EQ(decode_stored_sample_row(changed_at(stored, place, value)).error().text(), failure);
    // A row that is already packed holds the storage fields and can't be packed a second time.
    EXPECT_EQ(encode_recording_sample(stored, "x").error().text(),
              "recording sample contains a reserved storage field");
}

TEST_F(RecordingDocuments, AFileThatCannotBeWrittenCostsTheOthersNothing) {
    const fs::path notes = session.file(session_files::coach_notes),
                   events = session.file(session_files::decision_events);
    fs::create_directories(notes);  // no line can be added to a folder
    // The record that fails stands between two good ones, so the 3 in the result shows that
    // writing went on after the failure, though the batch as a whole reports false.
    const SideFileRecord records[] = {{events, 1}, {notes, 2}, {events, 3}};
    EXPECT_FALSE(append_side_file_batch(records));
    EXPECT_EQ(read_file(events).value(), "1\n3\n");
}

TEST_F(RecordingDocuments, ScenesAreMadeOfWhatHappened) {
    session.scenes.enabled = true;
    // The names are compared without regard to case and spaces, so " me # euw " is the player. The
    // dragon gives an objective, the kill at 100 his death, the one at 105 a kill through his
    // assist, and the three kills from 100 to 111.9 together a fight.
    const Json snapshot = parsed(R"({"activePlayer":{"riotId":"Me#EUW"},"events":{"Events":[
        {"EventID":1,"EventName":"DragonKill","EventTime":300},
        {"EventID":2,"EventName":"ChampionKill","EventTime":100,"KillerName":"x","VictimName":" me # euw "},
        {"EventID":3,"EventName":"ChampionKill","EventTime":105,"KillerName":"x","VictimName":"y","Assisters":["Me#EUW"]},
        {"EventID":4,"EventName":"ChampionKill","EventTime":111.9,"KillerName":"x","VictimName":"y"}]}})");
    EXPECT_EQ(record_scene_events(session, snapshot), 4u);
    EXPECT_EQ(record_scene_events(session, snapshot), 0u) << "the game tells all of it each time";
    std::vector<std::string> ids;
    for (const SceneRecord& scene : session.scenes.scenes) ids.push_back(scene.id);
    EXPECT_THAT(ids, ElementsAre("objective_01", "death_01", "kill_01", "teamfight_01"));
    // A reference is made of the event's name, its time and its EventID, here 2.
    EXPECT_EQ(session.scenes.scenes[1].event_refs, std::vector<std::string>{"ChampionKill@100.0#2"});

    ASSERT_TRUE(write_scene_index(session, {.phase = GamePhase::in_progress, .now_ms = 5000}));
    const Json index = written(session_files::scene_index);
    // Scenes are ranked in the index and not kept in the order they were found: the fight comes
    // before the death and the kill. The checks below rely on that order, so scenes[2] is the
    // death.
    EXPECT_EQ(index["recommended_scene_ids"], parsed(R"(["objective_01","teamfight_01","death_01","kill_01"])"));
    EXPECT_EQ(index["scenes"][0]["score"], 0.86);
    EXPECT_EQ(index["scenes"][0]["recommended_rank"], 1);
    EXPECT_EQ(index["scenes"][0]["focus_involved"], false);
    EXPECT_EQ(index["scenes"][1]["focus_involved"], false) << "a fight isn't his own, though he fell in it";
    EXPECT_EQ(index["scenes"][2]["focus_involved"], true);
    EXPECT_EQ(index["capture_status"], "telemetry_only");
}

TEST_F(RecordingDocuments, AScenesPictureIsOfItsMoment) {
    session.scenes.enabled = true;
    const Json snapshot = parsed(R"({"gameData":{"gameTime":1203},"events":{"Events":[
        {"EventID":1,"EventName":"DragonKill","EventTime":300},{"EventID":2,"EventName":"DragonKill","EventTime":1200}]}})");
    // The picture is tried without a game time of its own and with one 2 seconds after the second
    // dragon. In both rounds it lies about 900 seconds after the first.
    for (const std::optional<double> taken_at : {std::optional<double>(), std::optional(1202.0)}) {
        RecordingSession late = session;  // it began in the middle of the match
        late.scenes.ring = {{.file = folder.write("now.png", "png"), .game_time = taken_at}};
        ASSERT_EQ(record_scene_events(late, snapshot), 2u);
        EXPECT_FALSE(late.scenes.scenes[0].frame) << "nothing of that was seen";
        EXPECT_TRUE(late.scenes.scenes[1].frame);
    }
}

TEST_F(RecordingDocuments, AFightIsOneSceneWheneverItBegins) {
    // Three kills close together make a fight: 90, 95 and 101 span 11 seconds, while 100, 102 and
    // 113 span 13 and make none. Later kills either belong to the fight that is there, like 113
    // after 107, 109 and 111, or make the next one, like 103, 105 and 107 in the last case.
    const std::pair<std::vector<double>, int> cases[] = {
        {{107, 109, 111, 113}, 1},         {{107, 109, 111, 113, 117, 121, 123, 125}, 2},
        {{100, 113, 115, 117}, 1},         {{100, 102, 113, 115}, 0},
        {{90, 95, 101, 103, 105, 107}, 2},
    };
    for (const auto& [times, fights] : cases) {
        // A copy for each case, so that no scene of the case before is counted.
        RecordingSession match = session;
        match.scenes.enabled = true;
        Json events = Json::array();
        for (const double time : times) {  // the game tells of each when it has happened, and of all before it
            events.push(Json::object({{"EventID", events.size()},
                                      {"EventName", "ChampionKill"},
                                      {"EventTime", time},
                                      {"KillerName", "x"},
                                      {"VictimName", "y"}}));
            // Recorded after every single kill, since a fight already made has to be known again
            // when the list grows.
            record_scene_events(match, Json::object({{"events", Json::object({{"Events", events}})}}));
        }
        // Neither x nor y is the player, so these kills give no scenes of their own and the number
        // of scenes is that of the fights.
        EXPECT_EQ(match.scenes.scenes.size(), static_cast<std::size_t>(fights)) << times.front() << " " << times.size();
    }
}

TEST_F(RecordingDocuments, TheManifestSaysHowItEnded) {
    // A recording counts as whole when it is finished and wasn't interrupted; either one amiss
    // makes it truncated. The case that is whole comes last, because the manifest it leaves is
    // read below.
    for (const auto& [status, reason, truncated] : std::initializer_list<std::tuple<const char*, const char*, bool>>{
             {"recording", "phase-exit", true}, {"finished", "interrupted", true}, {"finished", "phase-exit", false}}) {
        ASSERT_TRUE(write_session_manifest(session, {.status = status, .stop_reason = reason, .now_ms = 1}));
        EXPECT_EQ(written(session_files::manifest)["truncated"], truncated) << status << reason;
    }
    const Json manifest = written(session_files::manifest);
    // The status tells what was recorded, and how far the recording got stands apart in
    // lifecycleStatus.
    EXPECT_EQ(manifest["status"], "telemetry_only");
    EXPECT_EQ(manifest["lifecycleStatus"], "finished");
    EXPECT_EQ(manifest["playbackVideo"]["planned_path"], "data/raw/game_7_s1/scenes/full_match_playback.mp4");

    // The stop reason is cut at the colon, so what follows it doesn't get into the diagnostic.
    const Json account = build_completed_recording_diagnostic(session, "queue_full: too much", 9);
    EXPECT_EQ(account["stopReason"], "queue_full");
    const Json known = normalize_completed_recording_diagnostic(account);
    EXPECT_EQ(known["stopReason"], "queue_full");
    EXPECT_FALSE(known.contains("runtimeDecisionEventCount"));
    EXPECT_TRUE(normalize_completed_recording_diagnostic(parsed("{}")).is_null());
}

TEST_F(RecordingDocuments, AFileThatCannotBeLookedAtIsNotThere) {
    session.mode = CollectionMode::video_and_telemetry;
    fs::create_directories(session.folder);
    // Asking whether such a link exists gives an error and not a plain no, and the entry must
    // still be made.
    fs::create_symlink(session_files::scene_index, session.file(session_files::scene_index));  // leads to itself
    EXPECT_EQ(source_index_entry(session, "phase-exit", 1)["sceneIndexReady"], false);
}

TEST_F(RecordingDocuments, StoredPathsFollowTheirFolder) {
    const std::filesystem::path old_place = "/a/game_7_s1", new_place = "/b/game_7_s1";
    // The stored path begins with data/raw and the name of the recording's folder, whatever lies
    // above it. That is why it can be resolved after the folder has moved from /a to /b.
    const std::string stored = recording_stored_path(old_place, old_place / "scenes" / "x.png");
    EXPECT_EQ(stored, "data/raw/game_7_s1/scenes/x.png");
    EXPECT_EQ(resolve_recording_path(new_place, stored), new_place / "scenes" / "x.png");
    // Backslashes and a missing data/raw are accepted too.
    EXPECT_EQ(resolve_recording_path(new_place, R"(game_7_s1\x.png)"), new_place / "x.png");
    EXPECT_EQ(resolve_recording_path(new_place, " "), std::nullopt);
    // A path outside the recording has no such short form and is stored as it is.
    EXPECT_EQ(recording_stored_path(old_place, "/c/x"), "/c/x");
}

TEST_F(RecordingDocuments, AVideoThatHasGoneIsTakenOutOfTheIndex) {
    // The index says that the video is ready, but no such file was ever made.
    Json index = parsed(R"({"playback_video":{"ready":true,"path":"data/raw/game_7_s1/v.mp4","url":"u"},
        "scenes":[{"video_exists":true,"video_path":"p","video_seek_time":3}],"summary":{"video_ready":true}})");
    reconcile_scene_index_playback(index, session.file(session_files::scene_index));
    // The old path is kept as planned_path, so it is still known where the video should be, while
    // path is null and the url is gone.
    EXPECT_EQ(index["playback_video"], parsed(R"({"ready":false,"exists":false,"path":null,"status":"unavailable",
        "planned_path":"data/raw/game_7_s1/v.mp4","reason":"playback_file_missing_or_invalid"})"));
    EXPECT_EQ(index["scenes"][0]["video_planned_path"], "p");
    EXPECT_EQ(index["scenes"][0]["video_exists"], false);
    EXPECT_EQ(index["summary"]["video_ready"], false);
}

TEST_F(RecordingDocuments, ScenesAreFoundInTheVideo) {
    session.video.status = "ready";
    session.video.frame_count = 1;
    session.video.clock.anchors = {{100'000, 1, 1000, 10, 0}, {103'000, 4, 4000, 10, 0}, {200'000, 5, 9000, 10, 1}};
    // Game time 100 to 103 s lies at 1 to 4 s of the video. The scene at 102 s is therefore found
    // at 1 + 2 = 3 s, while 150 s lies between this stretch and the anchor at 200 s and has no
    // place in the video.
    session.video.clock.calibrated = {{100'000, 103'000, 1, 4, 10, 0}};
    session.scenes.scenes = {{.id = "shown", .game_time = 102, .start = 82, .end = 122},
                             {.id = "in a gap", .game_time = 150, .start = 130, .end = 170}};
    std::filesystem::create_directories(session.video.path.parent_path());
    // A real file of 6 seconds is needed, since reconciling looks at the video itself and would
    // otherwise mark it as missing.
    test::make_recorded_video(session.video.path, 6);
    ASSERT_TRUE(write_scene_index(session, {}));
    ASSERT_TRUE(write_session_manifest(session, {}));
    Json index = written(session_files::scene_index);
    const auto seeks = [&] {
        std::vector<Json> found;
        for (const Json& scene : std::as_const(index)["scenes"].items())
            found.push_back(Json::array({scene["scene_id"], scene["video_exists"], scene["video_seek_time"]}));
        // Sorted by text, so that the comparison doesn't depend on how the index ranks the scenes.
        std::ranges::sort(found, {}, [](const Json& each) { return each.to_text(); });
        return Json(found).to_text();
    };
    const std::string expected = R"([["in a gap",false,null],["shown",true,3.0]])";
    EXPECT_EQ(seeks(), expected);
    // The video is there, so the places already found must stay as they are.
    reconcile_scene_index_playback(index, session.file(session_files::scene_index));
    EXPECT_EQ(seeks(), expected);
    EXPECT_NEAR(std::as_const(index)["playback_video"]["duration_sec"].as_f64().value_or(0), 6, 0.1);
    EXPECT_EQ(std::as_const(index)["playback_video"]["aligned_windows"][0]["mediaEndSec"], 4.0);
}

}
}
