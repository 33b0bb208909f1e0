/*
 * Runs the program beside a scripted sidecar and a played match, and checks when the sidecar
 * process is started, asked, paused and ended. The fixture puts the path of the scripted
 * executable into an environment variable, so it has to exist before a test starts the program.
 * Evidence comes from two sides: the start lines and requests that the sidecar records, and the
 * OSTREL_HEALTH messages that a listener on the socket receives. Tests that listen do so before
 * the match begins, so that its first messages aren't missed.
 */
#include <gmock/gmock.h>
#include <csignal>
#include "platform/system/child_process.hpp"
#include "support/net/match_story.hpp"
#include "support/net/socket_listener.hpp"
#include "support/ordinary_user.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sidecar/scripted_sidecar.hpp"

// The program that reads the match from the screen comes and goes with the match.
namespace tarnivel::test {
namespace {

namespace fs = std::filesystem;
using testing::SizeIs;

struct SidecarBesideAMatch : CoachedMatch {
    // This searches the processes by name alone, so a scripted sidecar that the test itself has
    // started counts too. The first test therefore lets go of its own one before it expects none
    // to run.
    static bool runs() {
        return std::ranges::any_of(list_processes(),
                                   [](const ProcessEntry& process) { return process.name == "scripted_sidecar"; });
    }
    static void let_pass(Duration time) { ASSERT_TRUE(Scope().sleep(time)); }

    ScriptedSidecar sidecar;
    // It must stay below the sidecar: members are initialised in the order of their declaration,
    // and this one reads the sidecar's path.
    Variable executable{"TARNIVEL_OSTREL_EXE", sidecar.program().string()};
};

TEST_F(SidecarBesideAMatch, ComesWithTheMatchAndGoesAfterIt) {
    const ScriptedServer stranger({.port = 8787});
    // It would learn of the match, and be believed.
    const ScriptedSidecar of_another_user;
    fs::permissions(of_another_user.program().parent_path(), fs::perms::all);
    std::optional other = ChildProcess::start_unconnected(
        as_another_user({.path = of_another_user.program(), .arguments = {"--port", "8788", "--fps", "4"}}));
    ASSERT_TRUE(of_another_user.wait_for("started"));
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    SocketListener listener;
    game.show(story_at(300));
    begin_match();
    // Ports 8787 and 8788 are held by the two strangers, so the program has to arrive at 8789. The
    // space at the end keeps a value such as 40 from passing for 4.
    ASSERT_TRUE(sidecar.wait_for("started --host 127.0.0.1 --port 8789 --fps 4 "));
    const Json health =
        listener.next("OSTREL_HEALTH", [](const Json& told) { return told["status"].as_text() == "running"; });
    EXPECT_EQ(health["port"], Json(8789));
    EXPECT_FALSE(stranger.seen().empty());
    // The single entry is the start line that was waited for above, so a second one would be a
    // request from the program.
    EXPECT_THAT(of_another_user.seen(), SizeIs(1)) << "it was asked something";
    other.reset();

    const TimePoint ended = system_clock().now();
    client.update("/lol-gameflow/v1/gameflow-phase", "EndOfGame");
    ASSERT_TRUE(sidecar.wait_for("GET /shutdown"));
    const Duration after = system_clock().now() - ended;
    EXPECT_GE(after, 15s);
    EXPECT_LE(after, 17s);
    EXPECT_TRUE(eventually([] { return !runs(); }));

    // A process that ends isn't listed any more, but may hold its port a moment longer.
    std::unique_ptr<ScriptedServer> next;
    // The constructor throws while the port is still held, which leaves the pointer null and leads
    // to another attempt.
    ASSERT_TRUE(eventually([&] {
        try {
            next.reset(new ScriptedServer({.port = 8789}));
        } catch (const std::runtime_error&) {
        }
        return next != nullptr;
    }));
    // The new server sits on the port that the sidecar had. If the program still took that port
    // for its sidecar's, a request would arrive here now or in the next seconds.
    program.invoke("main", "auth_clear_session");
    let_pass(5s);
    EXPECT_TRUE(next->seen().empty()) << next->seen().front().target;
    EXPECT_EQ(sidecar.times_seen("GET /shutdown"), 1);
}

TEST_F(SidecarBesideAMatch, SeesTheMatchThatIsPlayed) {
    sidecar.show(parsed(R"({"heroes": []})"));
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    SocketListener listener;
    play_on(300);
    begin_match();
    ASSERT_TRUE(sidecar.wait_for(R"(POST /match-context {"active":true)"));
    const auto sees = [](const Json& told) { return told["visual_ready"].as_bool() == true; };
    listener.next("OSTREL_HEALTH", sees);

    client.update("/lol-gameflow/v1/gameflow-phase", "EndOfGame");
    ASSERT_TRUE(sidecar.wait_for(R"(POST /match-context {"active":false)"));
    listener.next("OSTREL_HEALTH", std::not_fn(sees));
}

TEST_F(SidecarBesideAMatch, IsStartedAnewAFewTimesWhenItFails) {
    sidecar.show(Json::object());
    sidecar.answer("GET /state", {}, 500);
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    SocketListener listener;
    begin_match();
    listener.next("OSTREL_HEALTH",
                  [](const Json& told) { return told["last_error"].as_text() == "poll_errors:max_restarts_reached"; });
    // Six starts are the first one and five restarts. The count is taken again ten seconds later
    // to show that the program has given up and isn't merely waiting longer.
    EXPECT_EQ(sidecar.times_seen("started"), 6);
    let_pass(10s);
    EXPECT_EQ(sidecar.times_seen("started"), 6);
}

TEST_F(SidecarBesideAMatch, RestsInSmoothMode) {
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    SocketListener listener;
    const auto wait_for_status = [&](std::string_view status) {
        return listener.next("OSTREL_HEALTH", [&](const Json& told) { return told["status"].as_text() == status; });
    };
    const auto use_smooth_mode = [&](bool on) {
        program.invoke("main", "settings_update_visuals",
                       Json::object({{"payload", Json::object({{"smoothModeEnabled", on}})}}));
    };
    begin_match();
    wait_for_status("running");
    use_smooth_mode(true);
    EXPECT_TRUE(sidecar.wait_for(R"(POST /capture-target {"source":"tarnivel-overlay-tracker","target":null})"));
    wait_for_status("smooth_paused");
    use_smooth_mode(false);
    wait_for_status("running");
    // One start in all means that the same process was paused and taken up again, not replaced.
    EXPECT_EQ(sidecar.times_seen("started"), 1);
}

TEST_F(SidecarBesideAMatch, EndsWithTheProgram) {
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    begin_match();
    // The sidecar has to be up before the signal is sent, or its absence at the end would prove
    // nothing.
    ASSERT_TRUE(sidecar.wait_for("GET /health"));
    ASSERT_EQ(kill(static_cast<pid_t>(program.process().pid()), SIGTERM), 0);
    program.wait_for_end();
    let_pass(5s);
    EXPECT_FALSE(runs());
}

}
}
