/*
 * Checks how gaps in what was seen of a match's minimap are found and then filled from its
 * recorded video by a separate worker program. The first test feeds plain numbers to the range
 * search. The others build a finished recording on disk, with a video and a clock that ties game
 * time to video time, and run the job search, the readers of results or the background runner on
 * it. A prepared job file is handed to the worker, and a result file in the recording's folder
 * ends the search for that recording. A shell script stands in for the worker, so its calls can be
 * read from a notes file.
 */
#include <gmock/gmock.h>
#include <fstream>
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/minimap/backfill_job.hpp"
#include "services/recording/minimap/backfill_ranges.hpp"
#include "services/recording/minimap/backfill_results.hpp"
#include "services/recording/minimap/backfill_worker.hpp"
#include "services/recording/running_recorder.hpp"
#include "services/recording/video/playback_video.hpp"
#include "support/patience.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// A space follows each range, so the expected texts end in one, and having no ranges gives an
// empty text.
std::string text_of_ranges(const std::vector<GameRange>& ranges) {
    std::string text;
    for (const GameRange& range : ranges) text += fmt::format("{}-{} ", range.start_ms, range.end_ms);
    return text;
}

// A seen sample covers 2000 ms to either side, so 14'000 and 30'000 leave 16001 to 27999 open. A
// blind one opens 499 ms to either side: 12'000 gives 11501 to 12499, although its neighbours
// cover that time. A frame covers 375 ms, as 8'500 does up to 8875. Ranges include both ends and
// stay within the 8'000 to 32'000 asked for. The samples of "dense enough" are at most 6000 ms
// apart and leave nothing to report, not even the 8000 to 8999 that the blind case reports.
TEST(MinimapBackfillRanges, AreWhatNobodySaw) {
    const struct {
        const char* name;
        std::vector<SampleTime> samples;
        std::vector<std::int64_t> frames;
        const char* missing;
    } cases[] = {
        {"a long gap", {{10'000, true}, {14'000, true}, {30'000, true}}, {}, "16001-27999 "},
        {"nothing known", {{10'000, false}}, {}, "8000-32000 "},
        {"dense enough", {{11'000, true}, {16'000, true}, {22'000, true}, {28'000, true}}, {}, ""},
        {"one was blind", {{11'000, true}, {12'000, false}, {13'000, true}}, {}, "8000-8999 11501-12499 15001-32000 "},
        {"frames alone", {}, {8'000, 8'500, 31'700}, "8876-31324 "}};
    for (const auto& each : cases)
        EXPECT_EQ(text_of_ranges(minimap_missing_ranges(each.samples, each.frames, {8'000, 32'000})), each.missing)
            << each.name;
}

struct BackfilledMatch : RunningRecorder {
    // A match whose video shows the game from second 200 to 204
    fs::path record() {
        play_on(5);
        return finish_recording();
    }
    fs::path finish_recording() {
        // The folder is read from the running session, so this has to come before end_match().
        fs::path recording = recorder().session().value().folder;
        end_match();
        EXPECT_TRUE(tick());
        const fs::path video = recording / session_files::scenes / playback_file_name;
        fs::create_directories(video.parent_path());
        test::make_recorded_video(video, 6);
        VideoClock video_clock;
        // Game time 200'000 lies at second 1 of the video and 204'000 at second 5. The two
        // calibrated pieces meet at 202'000, so they span the time without a hole, and
        // GetsAJobOnce expects exactly that span as missing.
        video_clock.anchors = {{200'000, 1, 1000, 5, 0}, {202'000, 3, 3000, 5, 0}, {204'000, 5, 5000, 5, 0}};
        video_clock.calibrated = {{200'000, 202'000, 1, 3, 5, 0}, {202'000, 204'000, 3, 5, 5, 0}};
        Json stored = manifest(recording);
        stored.set("status", "finished");
        stored.set("researchVisualClock", visual_clock_record(video_clock));
        stored.set("playbackVideo", Json::object({{"ready", true},
                                                  {"purpose", "user_playback_only"},
                                                  {"ai_eligible", false},
                                                  {"path", video.string()}}));
        replace_json(recording / session_files::manifest, stored).value();
        return recording;
    }
    // The observations are out of order and one has no time, which lets a test see how the reader
    // sorts them. The changes are applied last, so they can replace even the input id.
    void write_result(const fs::path& recording, const char* changes = "{}") {
        const Json result = parsed(R"({"schema_version": "postgame_minimap_backfill_v1",
            "source": "postgame_video_minimap", "game_id": 7001, "more": 1,
            "observations": [{"time_ms": 5}, {"x": 1}, {"time_ms": 3}]})");
        replace_json(recording / session_files::minimap_backfill,
                     changed(changed_at(result, "/input_id", input_id), changes))
            .value();
    }

    BackfillSearch search() const {
        return {settings::current_user_scope_key(), worker, recording_root_directories(),
                [](const fs::path&) { return false; }};
    }
    // 64 characters with a capital at the end, which the readers accept, while the two-character
    // id among the faults below is refused.
    static inline const std::string input_id = std::string(63, 'a') + "F";
    const fs::path worker = folder.path() / "ostrel" / "ostrel.exe";
    const Scope limit = Scope().within(test::patience);
};

TEST_F(BackfilledMatch, GetsAJobOnce) {
    const fs::path recording = record();
    std::set<fs::path> skipped;
    const auto job = prepare_minimap_backfill_job(limit, search(), skipped);
    ASSERT_TRUE(job);
    EXPECT_EQ(job->game_id, 7001);
    const Json told = read_json(job->file).value();
    EXPECT_EQ(told["missingRangesMs"], parsed("[[200000, 204000]]"));
    EXPECT_EQ(told["champions"].size(), 10u);
    EXPECT_EQ(told["clock"][0]["mediaStartSec"], Json(1.0));
    EXPECT_EQ(told["runtimeRoot"], Json(worker.parent_path().string()));
    EXPECT_THAT(skipped, IsEmpty()) << "it is tried until there is a result";

    // Once a result is there, the search gives no job and puts the folder into the skipped set, so
    // later searches with that set can pass over it.
    write_result(recording);
    EXPECT_FALSE(prepare_minimap_backfill_job(limit, search(), skipped));
    EXPECT_THAT(skipped, ElementsAre(recording));
}

TEST_F(BackfilledMatch, NeedsAllItsChampions) {
    // These seconds are played here instead of through record(), because the tenth player needs an
    // unknown champion in both name fields. One such player is enough for the recording to get no
    // job.
    for (double second = 201; second <= 205; ++second) {
        Json match = test::story_at(second);
        for (const char* name : {"championName", "rawChampionName"})
            match.member("allPlayers").item(9).set(name, "7up");  // a new one
        http.answer("GET https://127.0.0.1:2999/liveclientdata/allgamedata", match);
        EXPECT_TRUE(tick());
    }
    finish_recording();
    std::set<fs::path> skipped;
    EXPECT_FALSE(prepare_minimap_backfill_job(limit, search(), skipped));
}

TEST_F(BackfilledMatch, MustBeOfThisUserAndItsVideoForThis) {
    const fs::path recording = record();
    const Json good = manifest(recording);
    const auto is_taken = [&](const BackfillSearch& wanted) {
        // Each call starts with an empty set, so that a recording skipped in one case can't be the
        // reason for a refusal in the next.
        std::set<fs::path> skipped;
        return prepare_minimap_backfill_job(limit, wanted, skipped).has_value();
    };
    BackfillSearch other_user = search(), system_drive = search();
    other_user.user_scope = "tarnivel:mia";
    system_drive.is_on_system_drive = [](const fs::path&) { return true; };
    EXPECT_FALSE(is_taken(other_user));
    EXPECT_FALSE(is_taken(system_drive));
    // Each case changes one field of the good manifest, so a refusal can only come from that
    // field.
    for (const auto& [pointer, value] :
         std::initializer_list<std::pair<std::string_view, Json>>{{"/status", "recording"},
                                                                  {"/accountKey", "riot:unbound"},
                                                                  {"/playbackVideo/ai_eligible", true},
                                                                  {"/playbackVideo/purpose", "research"},
                                                                  {"/playbackVideo/path", "/etc/passwd"},
                                                                  {"/researchVisualClock", Json()}}) {
        replace_json(recording / session_files::manifest, changed_at(good, pointer, value)).value();
        EXPECT_FALSE(is_taken(search())) << pointer;
    }
    replace_json(recording / session_files::manifest, good).value();
    // The untouched manifest is still taken, which shows that the refusals above came from the
    // changes and not from the setup.
    EXPECT_TRUE(is_taken(search()));
}

TEST_F(BackfilledMatch, TellsWhatItsVideoShowed) {
    const fs::path recording = record();
    const RecordedMatch match = match_of_current_player(7001);
    const auto times = [&](std::initializer_list<Json> ids) {
        std::string text;
        for (const Json& seen : load_backfill_observations(match, std::vector<Json>(ids)))
            text += seen["time_ms"].to_text() + " ";
        return text;
    };
    EXPECT_EQ(times({input_id}), "");
    write_result(recording);
    // The number among the ids is passed over. The observation without a time comes first as null,
    // then 3 and 5 in order of time.
    EXPECT_EQ(times({5, input_id}), "null 3 5 ");
    EXPECT_EQ(times({std::string(64, 'b')}), "");
    RecordedVideo video{{recording / "video.mp4"}, true, 7001};
    EXPECT_THAT(read_postgame_minimap_backfill(video).value(), SizeIs(3));
    // A video made of two files gets no result, even though both entries name the same file.
    video.files.push_back(video.files[0]);
    EXPECT_FALSE(read_postgame_minimap_backfill(video));

    for (const char* fault :
         {R"({"game_id": 7002})", R"({"input_id": "aa"})", R"({"source": "other"})", R"({"schema_version": null})"}) {
        write_result(recording, fault);
        EXPECT_FALSE(read_minimap_backfill_completion(recording, 7001)) << fault;
    }
}

// The worker is a script that notes its arguments.
struct BackfillWorker : BackfilledMatch {
    // Each start appends one line with the arguments to the notes, so the number of lines is the
    // number of starts. The given command runs after that and decides how the worker ends.
    void worker_does(const std::string& what) {
        fs::create_directories(worker.parent_path());
        std::ofstream(worker) << "#!/bin/sh\necho \"$@\" >> '" << notes.string() << "'\n" << what << "\n";
        fs::permissions(worker, fs::perms::owner_all);
    }
    std::string noted() const { return read_file(notes).value_or(""); }

    const fs::path notes = folder.path() / "notes.txt";
    // Atomic because the player's task changes it while work_once() is reading it on the test's
    // thread.
    std::atomic<bool> is_away = true;
    // Its callbacks use the fields above, so it is declared after them and destroyed before them.
    MinimapBackfill backfill{{.is_allowed = [this] { return is_away.load(); },
                              .user_scope = settings::current_user_scope_key,
                              .search = [this](const std::string&) { return search(); }}};
};

TEST_F(BackfillWorker, RunsWhileThePlayerIsAway) {
    const fs::path recording = record();
    const std::string call = "--offline-minimap-job " + (recording / "minimap_backfill_job_v1.json").string() + "\n";
    // There is no worker file yet. This call must neither fail nor keep the recording from being
    // tried later.
    backfill.work_once(limit);
    worker_does("exit 0");
    is_away = false;
    backfill.work_once(limit);
    EXPECT_EQ(noted(), "");
    is_away = true;
    backfill.work_once(limit);
    EXPECT_EQ(noted(), call);
    // The first worker ended with 0 but wrote no result, so the recording is still open and gets a
    // second call. That one ends with 3, which rules the recording out for the next round: two
    // calls and one logged failure in all.
    worker_does("exit 3");
    for (int i = 0; i < 2; ++i) backfill.work_once(limit);
    EXPECT_EQ(noted(), call + call) << "one that failed isn't tried again";
    EXPECT_EQ(log.count("recording minimap backfill worker failed"), 1);
}

TEST_F(BackfillWorker, EndsWhenThePlayerIsBack) {
    record();
    // With exec the sleep takes the place of the shell, so ending the worker's process ends the
    // sleep too and leaves no child behind.
    worker_does("exec sleep 600");
    for (int i = 1; i <= 2; ++i) {
        is_away = true;
        TaskPool player;
        // The player comes back only once the notes hold the line of this round's start. Had the
        // worker not been started, work_once() would return with is_away still true.
        player.start("player", [&](const Scope& scope) {
            while (std::ranges::count(noted(), '\n') < i && scope.sleep(10ms)) continue;
            is_away = false;
        });
        backfill.work_once(limit);
        EXPECT_FALSE(is_away) << "it was started, also the second time";
    }
    // Being stopped for the player doesn't count as a failure, which is also why the second round
    // could start the same recording again.
    EXPECT_EQ(log.count("recording minimap backfill worker failed"), 0);
}

TEST_F(BackfillWorker, IsTriedEverMoreRarelyWhileItCannotBeStarted) {
    record();
    worker_does("exit 0");
    // The file exists but can't be executed, so the start itself fails. Unlike a worker that ends
    // with an error, this doesn't rule the recording out.
    fs::permissions(worker, fs::perms::owner_read);
    int searches = 0;
    MinimapBackfill looking{{.is_allowed = [] { return true; },
                             .user_scope = settings::current_user_scope_key,
                             .search = [&](const std::string&) { return ++searches, search(); }}};
    const auto look_on = [&](Duration time) {
        // An hour in steps of 15 s makes 240 calls on the test's clock, with no real waiting.
        for (Duration past{}; past < time; past += 15s) {
            looking.work_once(Scope(clock));
            clock.advance(15s);
        }
    };
    look_on(1h);
    // At least 3 searches show that it doesn't give up, and at most 8 out of 240 calls show that
    // the pauses are much longer than one step.
    EXPECT_THAT(searches, testing::AllOf(testing::Ge(3), testing::Le(8)));
    EXPECT_EQ(noted(), "");
    fs::permissions(worker, fs::perms::owner_all);
    // Long enough to outlast the pause that has built up by then, so the very next call has to
    // start the worker.
    clock.advance(6h);
    looking.work_once(Scope(clock));
    EXPECT_NE(noted(), "");
}

}
}
