/*
 * Checks the record that a run keeps of itself in its session file. In one test three runs share a
 * profile: the first ends in order, the second is killed while it starts, and the third must tell
 * the backend of an unclean startup. In the other a match is played while the file is read again
 * and again, to see how often it is written and that it doesn't name the player.
 */
#include <gmock/gmock.h>
#include <signal.h>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "services/lcu/client_http.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"

// What a run leaves for those that ask after it how it was.
namespace tarnivel::test {
namespace {

constexpr std::string_view client_events = "POST /api/client/events";

// The error code keeps a missing folder from throwing and gives an empty list, so callers can poll
// this before the program has made the folder. The order of the files is not defined.
std::vector<fs::path> session_files(const Profile& profile) {
    std::vector<fs::path> files;
    std::error_code none_yet;
    for (const auto& entry : fs::directory_iterator(profile.data_folder() / "logs/diagnostic-sessions", none_yet))
        if (entry.path().extension() == ".json") files.push_back(entry.path());
    return files;
}

void send_signal(const StartedProgram& program, int signal) {
    ASSERT_EQ(::kill(static_cast<pid_t>(program.process().pid()), signal), 0);
}

TEST(EarlierRuns, OneThatDiedAtItsStartIsToldByTheNext) {
    ScriptedBackend backend;
    backend.answer(client_events, Json::object());
    Profile profile;
    const Display display;
    const StartedProgram::Options telling{.environment = {{"TARNIVEL_DISABLE_HEALTH_TELEMETRY", "0"}}};
    {
        StartedProgram first(profile, display);
        ASSERT_TRUE(eventually([&] { return !session_files(profile).empty(); }));
        first.wait_for("main_ready");
        send_signal(first, SIGTERM);
        EXPECT_EQ(first.wait_for_end(), 0);
    }
    // As it would be after a run of some length, which writes once more at its end
    const fs::path left = session_files(profile).at(0);
    Json checkpoint = read_json(left).value();
    checkpoint.set("finalCheckpoint", true);
    replace_file(left, checkpoint.to_text()).value();
    {
        StartedProgram second(profile, display);
        // SIGKILL can't be handled, so the run has no chance to note its end. It is sent at
        // setup_entered, a stage before main_ready, to make this a death during the start.
        second.wait_for("setup_entered");
        send_signal(second, SIGKILL);
        second.wait_for_end();
    }
    StartedProgram third(profile, display, telling);
    ASSERT_TRUE(backend.wait_for(client_events));
    const Json event = parsed(backend.seen().back().body);
    EXPECT_EQ(event["event"], Json("client_health_startup_v1"));
    EXPECT_EQ(event["meta"]["previous_exit"], Json("unclean_startup"));
}

struct RecordedState : CoachedMatch {
    // The story names its player Tester, while the client in this test is signed in as Alpha. The
    // names are exchanged in the story's text so that both mean the same player.
    static Json story_of_alpha(double game_time) {
        return parsed(replace_all(story_at(game_time).to_text(), "Tester#EUW", "Alpha#EU1"));
    }
};

TEST_F(RecordedState, OfAMatchIsWrittenAgainAndAgainWithoutItsPlayer) {
    client.update(lcu::resource::current_summoner,
                  parsed(R"({"puuid": "p-1", "gameName": "Alpha", "tagLine": "EU1", "summonerLevel": 30,
                             "summonerId": 31, "accountId": 41})"));
    const StartedProgram program = start(Json::object());
    ASSERT_TRUE(eventually([&] { return !session_files(profile).empty(); }));
    const fs::path file = session_files(profile).at(0);
    // Taken before the match as the base for the sequence number and the time compared below.
    const Json before = read_json(file).value();
    begin_match();
    play_on(300, story_of_alpha);

    std::string text;
    Json during;
    // The file is read while the program goes on writing it, and must parse on each read. The wait
    // ends when the newest phase on record is InProgress, so what is checked afterwards was
    // written during the match.
    ASSERT_TRUE(eventually([&] {
        text = read_file(file).value();
        during = parse_json(text).value();
        const Json& phases = during["diagnostics"]["gameflowObservations"]["recent"];
        return phases.size() > 0 && phases[phases.size() - 1]["phase"] == Json("InProgress");
    })) << text;
    const std::uint64_t written = *during["checkpointSequence"].as_u64() - *before["checkpointSequence"].as_u64();
    EXPECT_GE(written, 1U);
    // On average at least 14 seconds must lie between two writes: if the sequence has grown by 2,
    // at least 28'000 ms have passed.
    EXPECT_GE(*during["checkpointAtUnixMs"].as_u64() - *before["checkpointAtUnixMs"].as_u64(), written * 14'000);
    // A slash is ruled out as well as the name, so the text can't hold a path with folders either.
    EXPECT_THAT(text, testing::Not(testing::AnyOf(testing::HasSubstr("Alpha"), testing::HasSubstr("/"))));
}

}
}
