/*
 * Runs the two feeds that fetch minimap data from the sidecar during a recording: pictures, and
 * the candidates found in them. The fixture sets up a sidecar core that counts as connected on a
 * local port and supports both, while the HTTP answers are prepared by the tests. A feed makes a
 * request only while it is allowed to, checks that the answer belongs to the current match, and
 * writes into the folder of the running recording. The tests follow this through the number of
 * requests, the recording token and the files on disk.
 */
#include <gmock/gmock.h>
#include "services/recording/minimap/candidate_capture.hpp"
#include "services/recording/minimap/native_feed.hpp"
#include "services/recording/running_recorder.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "services/sidecar/sidecar_core.hpp"

// What a recording asks the sidecar for, beside the frames that everybody sees
namespace tarnivel::recording {
namespace {

using testing::IsEmpty;

struct MinimapFeeds : RunningRecorder {
    MinimapFeeds() {
        // These preferences outlive the fixture, so the destructor sets them back for the tests
        // that follow.
        set_current_recording_preferences(RecordingPreferences{.directory = folder.path(), .completed = true});
        {
            // The block releases the state before the match is locked, so the two locks are never
            // held together here.
            const auto state = core.state.lock();
            state->external = true;
            state->port = 8787;
        }
        const auto match = core.match.lock();
        // The answer isn't needed. The call comes first so that the capabilities below are
        // recorded for a match state that has already been through a protocol check.
        sidecar::should_refresh_sidecar_protocol(*match, 0, core.now_ms());
        sidecar::record_sidecar_capabilities(
            *match, 0,
            parsed(R"({"matchContextVersion": 1, "minimapRecordingVersion": 1, "minimapCandidateVersion": 1})"));
    }
    ~MinimapFeeds() override { set_current_recording_preferences({}); }

    void record() {
        // The order matters: the recording has to be running before the sidecar's view of the
        // match is brought up to the same game time.
        play_on(3);
        see_match();
    }
    void see_match() {
        const Json snapshot = test::story_at(game_time);
        // One lock spans all the updates, so nobody can see the new match state with the old
        // context.
        const auto match = core.match.lock();
        const sidecar::WatchedGame game{true, 7001, 420};
        sidecar::update_match_state(match->match, snapshot, game, core.now_ms());
        sidecar::update_sidecar_match_context(
            *match, sidecar::build_match_context_candidate({snapshot, core.now_ms(), 7001}), core.now_ms());
        // The document itself is dropped. The call is made for what it changes in the match state,
        // from which context_id() reads.
        static_cast<void>(sidecar::next_match_context_document(*match, true, core.now_ms()));
    }
    std::string token() { return core.match.lock()->recording_token; }
    // The text is copied within the same expression, while the temporary lock still holds the
    // match.
    std::string context_id() { return std::string(text_of(std::as_const(core.match.lock()->current)["contextId"])); }

    // A picture of this moment
    void show_picture(const char* changes = "{}") {
        Json picture = parsed(R"({"schemaVersion": "minimap_recording_v1", "gameId": "7001", "side": 300, "x": 0,
            "y": 780, "frameWidth": 1920, "frameHeight": 1080, "contextGameTime": 61.5, "contextObservedAtMs": 9900,
            "sourceFrameId": 5, "sourceGeneration": 1, "observationSeq": 6})");
        picture.set("contextId", context_id());
        picture.set("capturedAtMs", core.now_ms());
        picture.set("jpeg", to_base64("\xff\xd8\xff\xd9"));
        http.answer(picture_request, changed(std::move(picture), changes));
    }
    std::size_t pictures() const {
        // Needs at least one recording folder. A missing index counts as no pictures.
        const std::string text = read_file(folders().back() / session_files::minimap_picture_index).value_or("");
        return static_cast<std::size_t>(std::ranges::count(text, '\n'));
    }

    static constexpr std::string_view picture_request = "GET http://127.0.0.1:8787/minimap-recording",
                                      candidates_request = "GET http://127.0.0.1:8787/minimap-candidates";
    bool reports_minimap = true;
    // The callback reads the field each time it is asked, so a test can withdraw or give consent
    // while the core is in use.
    sidecar::SidecarCore core{
        {application, bridge, settings, tasks}, http, {.reports_minimap = [this] { return reports_minimap; }}};
    const Scope scope{clock};
};

TEST_F(MinimapFeeds, PicturesComeWhileTheMatchIsRecorded) {
    NativeMinimapFeed feed(recorder(), core);
    // Each step moves the clock on and renews the context before preparing the picture, so only
    // the given changes can make it unfit.
    const auto next = [&](const char* changes = "{}") {
        clock.advance(500ms);
        see_match();
        show_picture(changes);
        feed.take_next(scope);
    };
    next();
    EXPECT_EQ(token(), "");
    EXPECT_EQ(http.times_seen(picture_request), 0) << "nothing is recorded";
    record();
    next();
    EXPECT_EQ(pictures(), 1u);
    // The token sent with the request is the one held by the core, which ties the answer to this
    // recording.
    EXPECT_EQ(find_header(http.seen().back().headers, "X-Minimap-Recording"), token());
    // A picture with a foreign context or game is thrown away, but the feed goes on: the next good
    // one is stored as the second.
    next(R"({"contextId": "of another match"})");
    next(R"({"gameId": "7002"})");
    EXPECT_EQ(pictures(), 1u);
    next();
    EXPECT_EQ(pictures(), 2u);

    settings.commit_setting_value("smoothMode", true).value();
    end_match();
    next();
    EXPECT_EQ(token(), "");
    EXPECT_EQ(pictures(), 2u);
}

TEST_F(MinimapFeeds, PicturesEndWhereTheyCannotBeWritten) {
    NativeMinimapFeed feed(recorder(), core);
    record();
    // A directory in the place of the pictures' file makes every attempt to write it fail.
    fs::create_directory(folders().back() / session_files::minimap_pictures);
    show_picture();
    feed.take_next(scope);
    EXPECT_EQ(log.count("local minimap capture stopped at storage limit or write error"), 1);
    EXPECT_EQ(token(), "");
    clock.advance(500ms);
    feed.take_next(scope);
    // Still one request after the second call: a failed write ends the feed for this recording,
    // unlike a picture that doesn't fit.
    EXPECT_EQ(http.times_seen(picture_request), 1);
}

TEST_F(MinimapFeeds, CandidatesComeWithTheUsersConsent) {
    MinimapCandidateCapture capture(recorder(), core);
    record();
    Json frame = parsed(R"({"schemaVersion": "minimap_candidate_frame_v1", "sourceFrameId": 1,
        "minimapBox": [0, 0, 100, 100], "cameraBox": null, "selfHealthBox": null, "candidates": [], "extractMs": 3.5,
        "contextGameTime": 60, "contextObservedAtMs": 5000, "sourceGeneration": 1, "observationSeq": 1,
        "sequence": 3})");
    frame.set("capturedAtMs", core.now_ms());
    http.answer(candidates_request, Json::object({{"sourceInstanceId", std::string(32, 'a')},
                                                  {"bufferEpoch", 1},
                                                  {"latestSequence", 3},
                                                  {"frames", Json::array({frame})}}));
    const fs::path file = folders().back() / session_files::minimap_candidates;
    // Without consent nothing is even asked for, so the data never leaves the sidecar.
    reports_minimap = false;
    capture.take_next(scope);
    EXPECT_FALSE(fs::exists(file));
    EXPECT_EQ(http.times_seen(candidates_request), 0);
    reports_minimap = true;
    // The first call stores frame 3, and the second asks for what comes after it. The prepared
    // answer brings the same frame again, and the single line in the file shows that it wasn't
    // written twice.
    capture.take_next(scope);
    capture.take_next(scope);
    EXPECT_TRUE(http.seen().back().url.ends_with("&gameId=7001&after=3")) << http.seen().back().url;
    EXPECT_EQ(std::ranges::count(read_file(file).value(), '\n'), 1);
}

}
}
