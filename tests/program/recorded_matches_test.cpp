/*
 * Writes recordings into the profile's raw folder, then starts the program and checks what its
 * pages and evidence queries make of them. The scripted client knows the matches 7001 to 7004;
 * each test decides which of them have a recording and of what kind. Pages are opened through
 * location.hash and read by scripts, while ask goes straight to the program's query.
 */
#include <gmock/gmock.h>
#include "platform/system/process_snapshot.hpp"
#include "services/lcu/client_http.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/settings/account_identity.hpp"
#include "support/client_matches.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/recording/made_video.hpp"
#include "support/recording/written_recording.hpp"

// What a player finds of the matches that were recorded here.
namespace tarnivel::test {
namespace {

using testing::ElementsAre;

struct RecordedMatches : CoachedMatch {
    RecordedMatches() {
        Json::Items matches;
        // Newest first, 7004 down to 7001, so row 0 of the match list is 7004 and row 3 is 7001.
        for (std::int64_t id = 7004; id > 7000; --id) {
            matches.push_back(client_match(id));
            client.answer(lcu::resource::game_detail(id), matches.back());
        }
        client.answer("/lol-match-history/v1/products/lol/current-summoner/matches", client_history(matches));
    }

    // The account is the same for each recording, and user gives the scope within it. The last
    // value grows by 3'600'000 with each id: 7001 gives 1'775'203'600'000, and higher ids give
    // later values.
    WrittenRecording record(std::string_view name, std::int64_t match, std::string_view user = "lena") const {
        return {profile.data_folder() / "data/raw",
                name,
                match,
                {settings::account_key_for_puuid("p-1"), settings::user_scope_key_for_identity(user)},
                static_cast<std::uint64_t>(1'750'000'000'000 + match * 3'600'000)};
    }
    void begin() {
        program.reset(new StartedProgram(start(Json::object({{"clientLocale", "en-US"}}))));
        program->wait_for_main_window();
    }
    void open(std::string_view address) { program->evaluate("main", fmt::format("location.hash = '{}'", address)); }
    // The page's matches, once there are so many, each as its texts
    std::vector<std::string> rows(int count) {
        // False until the number of lines is exactly right, so a list still being filled isn't
        // read halfway.
        const Json found = program->wait_until("main", fmt::format(R"((() => {{
            const rows = [...document.querySelector('.column')?.querySelectorAll('.line') ?? []];
            return rows.length === {} && rows.map((row) => row.innerText.replace(/\s+/g, ' '));
        }})())",
                                                                   count));
        std::vector<std::string> texts;
        for (const Json& row : found.items()) texts.emplace_back(row.as_text().value_or(""));
        return texts;
    }
    // What reviews are answered
    Json ask(const char* kind, int start_ms, int end_ms) {
        // Start and end are milliseconds of game time, while add_sample takes seconds. A refusal
        // comes back as a plain string instead of an object with evidence.
        const Json query =
            Json::object({{"query_id", "q"}, {"kind", kind}, {"start_ms", start_ms}, {"end_ms", end_ms}});
        return program->invoke(
            "main", "postgame_query_evidence",
            Json::object({{"request", Json::object({{"gameId", 7001},
                                                    {"accountKey", settings::account_key_for_puuid("p-1")},
                                                    {"query", query}})}}));
    }

    std::unique_ptr<StartedProgram> program;
};

TEST_F(RecordedMatches, AreFoundAgainAndEachOpens) {
    // The home folders of some systems are links.
    const fs::path roaming = profile.data_folder().parent_path(), real = roaming.parent_path() / "real";
    fs::create_directories(real);
    // The link takes the place of the data folder's parent, so it has to be made before anything
    // is written there.
    fs::create_directory_symlink(real, roaming);
    // Empty folders named like recordings. They must neither count as recorded matches nor keep
    // the real ones from being found.
    for (int older = 1; older <= 2500; ++older)
        fs::create_directories(profile.data_folder() / fmt::format("data/raw/game_{}_razu_razerudu", older));
    auto video = record("game_7001", 7001);
    make_recorded_video(video.folder / "scenes" / recording::playback_file_name, 4);
    video.finish_with_video(60);
    for (int time = 60; time < 64; ++time) video.add_sample(time);
    auto telemetry = record("game_7002_telemetry_5", 7002);
    telemetry.add_sample(60);
    // As long as that of a long match
    telemetry.manifest.set("padding", std::string(400'000, 'x'));
    telemetry.write_manifest();
    record("game_7003", 7003).finish_without_video("insufficient_disk_space:1:required:2");
    // Another user's recording: the match is listed without a mark and is missing from the
    // recorded ones.
    record("game_7004", 7004, "mia").add_sample(60);

    begin();
    open("/matches");
    ASSERT_TRUE(eventually([&] { return rows(4)[3].contains("Video"); }));
    const auto listed = rows(4);
    EXPECT_FALSE(listed[0].contains("Video") || listed[0].contains("Data") || listed[0].contains("Disk")) << listed[0];
    EXPECT_TRUE(listed[1].contains("Disk full")) << listed[1];
    EXPECT_TRUE(listed[2].contains("Data")) << listed[2];

    open("/matches/recorded");
    EXPECT_EQ(rows(3).size(), 3u);
    // A click leaves the list, so it is opened and awaited anew for each row. The recorded list
    // holds 7003, 7002 and 7001, hence 7003 - row.
    for (int row : {0, 1, 2}) {
        open("/matches/recorded");
        rows(3);
        program->evaluate("main", fmt::format("document.querySelectorAll('.column .line')[{}].click()", row));
        const std::string own = fmt::format("location.hash === '#/matches/{}/minutes'", 7003 - row);
        // A note for the match without video, minutes for the telemetry, a player for the video.
        // The duration is NaN until the player knows it, and !! turns that into false.
        const char* shown = row == 0   ? "document.querySelector('.list-note')"
                            : row == 1 ? "document.querySelector('.minutes button')"
                                       : "document.querySelector('video')?.duration";
        EXPECT_FALSE(program->wait_until("main", fmt::format("{} && !!{}", own, shown)).is_null());
    }
}

TEST_F(RecordedMatches, TellWhatHappenedAlsoAcrossARestart) {
    // Two folders of one match, as a restart leaves them. Samples stand at 540 to 640 and 655 to
    // 719 seconds, four apart, which leaves a hole of 15 seconds.
    auto first = record("game_7001_telemetry_1", 7001), second = record("game_7001_telemetry_2", 7001);
    for (int time = 540; time <= 640; time += 4) first.add_sample(time);
    for (int time = 655; time <= 719; time += 4) second.add_sample(time);
    first.add(recording::session_files::decision_events,
              Json::object({{"schemaVersion", "runtime_decision_event_v1"},
                            {"eventKind", "status_decision"},
                            {"deliveryStatus", "emitted"},
                            {"gameTime", 601'000},
                            {"status", Json::object({{"tone", "danger"}})}}));
    begin();
    const Json events = ask("events", 590'000, 610'000);
    ASSERT_EQ(events["evidence"].size(), 1u) << events.to_text();
    EXPECT_EQ(events["evidence"][0]["game_time_ms"], Json(601'000));

    // Item 1 is the second minute, 600 to 660 s. The first folder gives 600, 604 and so on to 640,
    // which is 11 samples, and the second gives 655 and 659: 13 together.
    const Json minute = ask("overview", 540'000, 719'000)["evidence"][1]["data"];
    EXPECT_EQ(minute["start_ms"], Json(600'000));
    EXPECT_EQ(minute["source_counts"]["live_client_sample"], Json(13));
    EXPECT_EQ(minute["coverage_status"], Json("partial"));
    EXPECT_EQ(minute["missing_intervals"].to_text(), R"([{"end_ms":655000,"start_ms":640000}])");

    open("/matches/7001/minutes?at=600");
    EXPECT_EQ(program->wait_until("main", "document.querySelectorAll('.minutes button').length || null"), Json(3));
    program->wait_until("main", "document.querySelector('.happened .coach')?.innerText.includes('Careful')");
    EXPECT_EQ(program->evaluate("main", "document.querySelectorAll('.minutes rect.gap[width=\"0.25\"]').length"),
              Json(1))
        << "a hole of a quarter of a minute";

    // One letter changes and the old write time is put back, so size and time look untouched; the
    // query has to notice the change by the content.
    const fs::path samples = first.folder / recording::session_files::samples;
    const auto written = fs::last_write_time(samples);
    std::string content = read_file(samples).value();
    ASSERT_GT(content.size(), 20'000u);
    // The samples at 580, 584, 588, 592, 596 and 600: both ends belong to the window. This also
    // shows that the query works before the change.
    ASSERT_EQ(ask("state_window", 580'000, 600'000)["evidence"].size(), 6u);
    // Inside the encoded text of the sample at 588 s, which lies in the window asked for. The text
    // searched for is 9 characters long, so 40 lands on the 32nd letter of the value.
    char& letter = content[content.find("Base64\":\"", content.find("\"gameTime\":588")) + 40];
    letter = letter == 'A' ? 'B' : 'A';
    replace_file(samples, content).value();
    fs::last_write_time(samples, written);
    EXPECT_EQ(ask("state_window", 580'000, 600'000), Json("source_changed_after_index"));
}

// A video's player has threads, descriptors and tens of megabytes of its own.
std::size_t threads_of_pages() {
    std::size_t count = 0;
    for (const ProcessEntry& process : list_processes()) {
        if (process.name != "WebKitWebProcess") continue;
        std::error_code gone;
        // Linux keeps one folder per thread here. A process may end while it is being read, so an
        // error stops its count instead of throwing.
        for (fs::directory_iterator task(fmt::format("/proc/{}/task", process.pid), gone), end; !gone && task != end;
             task.increment(gone))
            ++count;
    }
    return count;
}

TEST_F(RecordedMatches, StayInMemoryOnlyWhileTheyAreOpen) {
    for (int match = 7001; match <= 7003; ++match) {
        auto video = record(fmt::format("game_{}", match), match);
        make_recorded_video(video.folder / "scenes" / recording::playback_file_name, 4);
        video.finish_with_video(60);
        for (int time = 60; time < 64; ++time) video.add_sample(time);
    }
    begin();
    // Each is left as soon as it can be played; a busy machine may need a second visit for that.
    const auto open_each = [&] {
        for (int match = 7001; match <= 7003; ++match) {
            const std::string look = fmt::format(R"(location.hash = '/matches/{}/minutes',
                (document.querySelector('video')?.readyState ?? 0) > 0)",
                                                 match);
            EXPECT_TRUE(eventually([&] { return program->evaluate_if_there("main", look) == Json(true); }));
            EXPECT_TRUE(eventually([&] {
                return program->evaluate_if_there("main",
                                                  "location.hash = '/settings/program', "
                                                  "!document.querySelector('video')") == Json(true);
            }));
        }
    };
    open_each();
    // Taken after each video was open once, since first visits may start threads that stay. Three
    // more rounds make nine visits: two threads left by each would be 18, beyond the limit of 12.
    const std::size_t first = threads_of_pages();
    for (int time = 0; time < 3; ++time) open_each();
    std::size_t now = 0;
    EXPECT_TRUE(eventually([&] { return (now = threads_of_pages()) < first + 12; })) << first << " became " << now;
}

}
}
