/*
 * Tests the catalogue of recorded matches, which joins stored matches with the recordings on disk,
 * and the planning of pictures from a recorded video. The first fixture signs in a made-up user,
 * stores matches and writes recordings; the second builds on it and asks for visual windows of
 * game 7001. A match must be stored and also have a recording of the same owner to be listed. The
 * tests of visual windows then change the time span, the manifest or the video file and compare
 * the plan or the reason for refusing it.
 */
#include "services/recording/catalog/recorded_matches.hpp"
#include <gmock/gmock.h>
#include <fstream>
#include "base/core/json_fields.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/match_index.hpp"
#include "services/recording/catalog/visual_window.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/settings/account_identity.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"
#include "support/recording/made_video.hpp"
#include "support/recording/written_recording.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct RecordedMatches : testing::Test {
    // The scope and the account are set first, because the owner's keys are derived from them.
    RecordedMatches() {
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("p-1");
        owner = {settings::current_account_key(), settings::current_user_scope_key()};
    }
    // The account and the user belong to the whole process, so they are cleared again lest they
    // reach the tests that follow.
    ~RecordedMatches() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }

    // Stores the games from first to last, both included. Each goes into the account's match
    // history and, as a full record, into the canonical matches; the list needs the second for a
    // match's result.
    void store(std::int64_t first, std::int64_t last) const {
        Json matches = Json::array();
        for (std::int64_t game = first; game <= last; ++game)
            matches.push(Json::object({{"gameId", game}, {"championId", 103}, {"endOfGameResult", "GameComplete"}}));
        match_store::store_match_history_page(owner.account, Json::object({{"source", "sgp"}, {"matches", matches}}))
            .value();
        Database database = match_store::open_match_data_hub().value();
        // A single transaction covers all the records, and TRY leaves it at the first one that
        // fails.
        database
            .transaction([&]() -> Result<> {
                for (const Json& match : std::as_const(matches).items())
                    TRY(match_store::store_canonical_record(database, owner.account, *match["gameId"].as_i64(), "sgp",
                                                            {match_store::CanonicalKind::match, match}));
                return {};
            })
            .value();
    }
    // Takes the owner as it is at the time of the call, so a test can write for another user by
    // changing it for a while.
    test::WrittenRecording record(std::int64_t game, std::string_view more = "") {
        return {recording_raw_root().value(), fmt::format("game_{}{}", game, more), game, owner};
    }
    // The video is put in its place before the recording is finished. The 600 is the game's time
    // in seconds at which the video begins.
    test::WrittenRecording record_video(std::int64_t game, int seconds = 4, std::string_view more = "") {
        auto recording = record(game, more);
        fs::create_directories(recording.folder / session_files::scenes);
        test::make_recorded_video(recording.folder / session_files::scenes / playback_file_name, seconds);
        recording.finish_with_video(600);
        return recording;
    }
    // Each as "7001 video", and "?" behind one whose result isn't known
    std::vector<std::string> listed() const {
        std::vector<std::string> found;
        const Json list = list_recorded_matches(Scope(), owner.account, owner.user_scope).value();
        for (const Json& match : list["matches"].items()) {
            // A video outweighs telemetry, and the reason for a missing video is shown only when
            // there is neither.
            const std::string_view what = match["recordingAvailable"] == Json(true) ? "video"
                                          : match["telemetryOnly"] == Json(true)
                                              ? "telemetry"
                                              : text_of(match["videoUnavailableReason"]);
            found.push_back(fmt::format("{} {}{}", match["gameId"].as_i64().value_or(0), what,
                                        match["endOfGameResult"].is_text() ? "" : "?"));
        }
        return found;
    }

    test::MatchDataFolder data;
    test::WrittenRecording::Owner owner;
};

TEST_F(RecordedMatches, SayWhatThereIsToSee) {
    store(7001, 7006);
    store(7008, 7009);
    record_video(7001);
    // A later part of the same game that has no video must not hide the video of the first.
    record(7001, "_resume_9").finish_without_video("stopped_low_disk_space:12");
    record(7002).add_sample(60);
    record(7003).finish_without_video("insufficient_disk_space:1:required:2");
    // Whatever follows the first colon is detail and doesn't reach the list. For 7004 the ending
    // about the first frame goes too, leaving the same reason as for any stop at low disk space.
    record(7004).finish_without_video("stopped_low_disk_space_before_first_frame:12");
    record(7005);  // without any sample
    // Failing to capture is not among the reasons that are listed, and with no sample either the
    // match is left out.
    record(7006).finish_without_video("capture_failed");
    record(7007).add_sample(60);  // the match isn't stored
    owner.user_scope = "tarnivel:other";
    record(7008).add_sample(60);
    owner.user_scope = settings::current_user_scope_key();
    // The folder is named after a session, yet the match is found, so its id isn't taken from the
    // name.
    test::WrittenRecording(recording_raw_root().value(), "session_1234", 7009, owner).add_sample(60);
    EXPECT_THAT(listed(), ElementsAre("7009 telemetry", "7004 stopped_low_disk_space", "7003 insufficient_disk_space",
                                      "7002 telemetry", "7001 video"));
    for (const char* account : {"riot:", "riot:unbound", "riot:p-2"})
        EXPECT_THAT(list_recorded_matches(Scope(), account, owner.user_scope).value()["matches"].items(), IsEmpty());
    EXPECT_THAT(list_recorded_matches(Scope(), owner.account, "guest:local").value()["matches"].items(), IsEmpty());
}

TEST_F(RecordedMatches, AreTheLatestHundred) {
    // Three more than the list holds: 103 down to 4 remain, and 1 to 3 drop out.
    store(1, 103);
    for (int game = 1; game <= 103; ++game) record(game).finish_without_video("insufficient_disk_space");
    const auto found = listed();
    ASSERT_EQ(found.size(), 100u);
    EXPECT_EQ(found.front(), "103 insufficient_disk_space");
    EXPECT_EQ(found.back(), "4 insufficient_disk_space");
}

TEST_F(RecordedMatches, ADamagedOneHidesNone) {
    store(7001, 7003);
    for (int game : {7001, 7002, 7003}) record(game).add_sample(60);
    Database database = match_store::open_match_data_hub().value();
    // Spoils one record only. The match stays in the list without a result, which is the "?"
    // below, and its neighbours are untouched.
    database.run("UPDATE canonical_matches SET data_blob=?1 WHERE game_id=7002", {Blob{"damaged"}}).value();
    EXPECT_THAT(listed(), ElementsAre("7003 telemetry", "7002 telemetry?", "7001 telemetry"));
    // A table without the expected columns is another matter than one bad record: nothing can be
    // read from it, so the whole list fails.
    database.run_script("DROP TABLE canonical_matches; CREATE TABLE canonical_matches (none)").value();
    EXPECT_EQ(list_recorded_matches(Scope(), owner.account, owner.user_scope).error().cause(),
              "review_repository_unavailable");
}

struct VisualWindow : RecordedMatches {
    Json ask(const char* kind, std::uint64_t start, std::uint64_t end, std::optional<std::uint64_t> limit = {}) {
        return prepare_visual_scan_window(
                   Scope(), {.game_id = 7001,
                             .told_game_id = 7001,
                             .account = owner.account,
                             .query = {.id = "q", .kind = kind, .start_ms = start, .end_ms = end, .limit = limit}})
            .value();
    }
    // The reasons arrive in the answer's unknowns and not as an error, so value() in ask still
    // succeeds when a window is refused.
    std::vector<std::string> refusals() {
        std::vector<std::string> found;
        const Json answer = ask("visual_window", 600'000, 610'000);
        for (const Json& reason : answer["unknowns"].items()) found.emplace_back(text_of(reason));
        return found;
    }
};

TEST_F(VisualWindow, PlansPicturesOfWhatTheVideoShows) {
    const auto recording = record_video(7001, 12);
    // The video begins at 600000 ms, so of the 16 seconds asked for only the last 6 are covered,
    // which makes the window partial.
    const Json window = ask("visual_window", 590'000, 606'000);
    EXPECT_EQ(window["status"], Json("partial"));
    EXPECT_EQ(window["covered_duration_ms"], Json(6000));
    const auto frames = window["frame_plan"].items();
    ASSERT_EQ(frames.size(), 7u);
    EXPECT_EQ(frames[0]["game_time_ms"], Json(600'000));
    // The window's end is exclusive, so the last picture lies 1 ms before 606000. Taking off the
    // video's start of 600000 leaves 5.999 seconds within the file.
    EXPECT_EQ(frames[6]["game_time_ms"], Json(605'999));
    EXPECT_NEAR(frames[6]["media_time_sec"].as_f64().value(), 5.999, 1e-6);
    // Asking again must give the same plan.
    EXPECT_EQ(frames[3], ask("visual_window", 590'000, 606'000)["frame_plan"][3]);
    EXPECT_EQ(window["file_sha256"], recording.manifest["researchVisualIntegrity"]["file_sha256"]);
    EXPECT_TRUE(text_of(window["file_url"]).ends_with(playback_file_name));

    EXPECT_EQ(ask("visual_window", 600'000, 609'000, 3)["frame_plan"].size(), 3u);
    // For half a second a single picture is planned, at its middle: 601000 plus 250.
    const Json moment = ask("visual_window", 601'000, 601'500)["frame_plan"];
    ASSERT_EQ(moment.size(), 1u);
    EXPECT_EQ(moment[0]["game_time_ms"], Json(601'250));
    // Of this half hour only the twelve recorded seconds can be shown, and for an overview that
    // comes to one picture.
    EXPECT_EQ(ask("visual_overview", 0, 1'800'000)["frame_plan"].size(), 1u);
}

TEST_F(VisualWindow, BelievesOnlyTheVideoThatWasFinished) {
    EXPECT_THAT(refusals(), ElementsAre("recording_missing_or_account_unverified"));
    auto recording = record_video(7001, 4);
    const fs::path video = recording.folder / session_files::scenes / playback_file_name;
    EXPECT_EQ(ask("visual_window", 600'000, 604'000)["status"], Json("available"));
    // Writes a manifest with one change and gives the first reason for refusal. The one in memory
    // is put back at once, so changes don't add up, but the file keeps the last change until the
    // manifest is written again.
    const auto reason_with = [&](const char* place, Json value) {
        const Json manifest =
            std::exchange(recording.manifest, changed_at(recording.manifest, place, std::move(value)));
        recording.write_manifest();
        recording.manifest = manifest;
        return refusals().at(0);
    };
    EXPECT_EQ(reason_with("/status", "recording"), "visual_recording_not_finalized");
    EXPECT_EQ(reason_with("/playbackVideo/source", "window_picture"), "visual_capture_not_verified");
    // Too short to be a hash, this counts as missing; the 64 letters below have the right form and
    // fail only when compared with the file.
    EXPECT_EQ(reason_with("/researchVisualIntegrity/file_sha256", "ab"), "visual_recording_integrity_missing");
    EXPECT_EQ(reason_with("/researchVisualIntegrity/file_sha256", std::string(64, 'a')),
              "visual_recording_hash_mismatch");
    EXPECT_EQ(reason_with("/researchVisualClock/coverage_intervals", Json::array()),
              "visual_clock_coverage_unavailable");
    // Puts the good manifest back on disk, so that the next refusal is due to the video alone.
    recording.write_manifest();

    // As large and as old as before, but not the same
    const auto written = fs::last_write_time(video);
    std::string content = read_file(video).value();
    content[content.size() / 2] ^= 1;
    // Opening for reading as well keeps the file from being emptied first, so it is overwritten in
    // place. The stream closes at the end of this statement; the time must be set after that, or
    // the write would renew it.
    std::ofstream(video, std::ios::binary | std::ios::in) << content;
    fs::last_write_time(video, written);
    EXPECT_THAT(refusals(), ElementsAre("visual_recording_hash_mismatch"));
    // With the video gone, the note of its removal in the manifest decides the reason: it has
    // expired, and isn't reported as a mismatch.
    fs::remove(video);
    EXPECT_EQ(reason_with("/storageCleanup", Json::object({{"videoRemoved", true}})), "visual_recording_expired");
}

}
}
