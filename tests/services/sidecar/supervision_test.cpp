/*
 * Checks how a sidecar process is started, watched, reported on and ended, against scripted HTTP
 * answers and a clock that moves when a test advances it. SidecarSupervision takes its
 * surroundings from RunningSidecar, such as scope, core, http, settings and told. A test changes
 * these, runs reconcile() or run_supervisor_pass(), then compares the status, the requests made
 * and the events told. State carries over from pass to pass within a test, so the order of the
 * calls is part of what is tested. The plain tests at the end call single functions that choose a
 * window, space out retries, judge frame tokens or read the configuration.
 */
#include <gmock/gmock.h>
#include "platform/net/loopback_server.hpp"
#include "services/bridge/game_window.hpp"
#include "services/sidecar/capture_target.hpp"
#include "services/sidecar/configuration.hpp"
#include "services/sidecar/launch.hpp"
#include "services/sidecar/lifecycle.hpp"
#include "services/sidecar/reconcile.hpp"
#include "services/sidecar/running_sidecar.hpp"
#include "services/sidecar/supervisor.hpp"

namespace tarnivel::sidecar {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The second base makes its members usable by bare name in the tests. reconcile() hands over the
// same scope, core and periodic each time, so a pass finds what earlier passes left in them.
struct SidecarSupervision : testing::Test, RunningSidecar {
    void reconcile() { reconcile_sidecar(scope, core, periodic); }
};

TEST_F(SidecarSupervision, FollowsTheMatch) {
    serve();
    reconcile();
    EXPECT_EQ(status(), "running");
    set_phase("EndOfGame");
    reconcile();
    // The clock hasn't moved since the phase changed, so this is 14,999 ms into the wait and
    // nothing may be asked yet. One more millisecond makes 15,000, and reaching the limit is
    // enough for the shutdown.
    clock.advance(14'999ms);
    reconcile();
    EXPECT_EQ(asked("/shutdown"), 0);
    clock.advance(1ms);
    reconcile();
    EXPECT_EQ(asked("/shutdown"), 1);
    EXPECT_EQ(status(), "idle");

    set_phase("InProgress");
    reconcile();
    set_phase("EndOfGame");
    reconcile();
    // Reconnect counts as being in a match and calls off the pending end. The minute that follows
    // is four times the wait, so a deadline left standing would show as a second shutdown.
    set_phase("Reconnect");
    reconcile();
    clock.advance(1min);
    reconcile();
    EXPECT_EQ(asked("/shutdown"), 1) << "a new match has begun in time";
}

TEST_F(SidecarSupervision, AStrangerOnItsPortIsLeftAlone) {
    serve();
    reconcile();
    sign_in("");
    reconcile();
    EXPECT_EQ(status(), "auth_required");
    EXPECT_EQ(asked("/shutdown"), 1);

    told.clear();
    // The scripted server goes on answering after the shutdown, as a foreign process on that port
    // would. Three more passes must add no request, not even for its health, and tell nothing,
    // since nothing has changed.
    const std::size_t requests = http.seen().size();
    for (int i = 0; i < 3; ++i) reconcile();
    EXPECT_EQ(http.seen().size(), requests);
    EXPECT_THAT(told, IsEmpty());

    sign_in("t");
    // Now another reason keeps the sidecar away. The events are cleared after the change to
    // disabled, so what must be silent is the repeated pass; the number of requests is still the
    // one taken before the sign-in, so the change itself didn't touch the port either.
    settings.store_setting_value("activeVisualConfig", parsed(R"({"ostrelEnabled": false})")).value();
    reconcile();
    EXPECT_EQ(status(), "disabled");
    told.clear();
    reconcile();
    EXPECT_THAT(told, IsEmpty());
    EXPECT_EQ(http.seen().size(), requests);
}

TEST_F(SidecarSupervision, StartsThoughOthersHoldItsPorts) {
    const auto held = LoopbackServer::start({}).value();
    {
        const auto state = core.state.lock();
        // Preferred and highest port are the same, which leaves a range of one port, and held
        // occupies it. The start has to find a port outside that range. The block ends before
        // reconcile() so that the lock is given back first.
        state->preferred_port = state->max_port = held->port();
    }
    // This program ends at once and serves nothing, which is enough here: the test looks at the
    // port that was picked, not at an answer.
    const test::Variable executable("TARNIVEL_OSTREL_EXE", "/bin/true");
    reconcile();
    const auto port = core.state.lock()->port;
    ASSERT_TRUE(port) << core.state.lock()->last_error;
    EXPECT_NE(*port, held->port());
}

TEST_F(SidecarSupervision, AsksForNoMoreThanAFrame) {
    serve(R"({"heroes": []})");
    reconcile();
    run_supervisor_pass(scope, core, {});
    // Whether this request succeeds doesn't matter, just the limit it was sent with; value_or
    // takes up the result in both cases.
    core.tell(scope, 8787, "/match-context", Json::object()).value_or(HttpResponse());
    // Without a least number of requests the loop below could pass having checked nothing. The
    // limit for a body is 1 << 20, that is 1,048,576 bytes, whichever of the calls above sent the
    // request.
    ASSERT_GE(http.seen().size(), 4u);
    for (const HttpRequest& request : http.seen()) EXPECT_LE(request.limits.body, 1u << 20) << request.url;
}

TEST_F(SidecarSupervision, NothingStartsOnceTheProgramEnds) {
    serve();
    reconcile();
    shutdown_sidecar(scope, core, "exit");
    // Counted after the shutdown, so that requests made by the shutdown itself don't disturb the
    // comparison. From here on neither a periodic pass nor a manual restart may reach out, though
    // the scripted sidecar would still answer.
    const std::size_t requests = http.seen().size();
    reconcile();
    start_sidecar(scope, core, "manual_restart");
    EXPECT_EQ(http.seen().size(), requests);
    EXPECT_EQ(status(), "disabled");
}

TEST_F(SidecarSupervision, WaitsAgainOnceNothingIsInItsWay) {
    set_phase("None");
    sign_in("");
    reconcile();
    sign_in("t");
    reconcile();
    EXPECT_EQ(status(), "idle");
    // Going back to idle has to be told as well, or a listener would go on showing the reason that
    // no longer holds.
    EXPECT_EQ(told.back(), "ostrel-health");
    EXPECT_EQ(last_said["status"], Json("idle"));
}

TEST_F(SidecarSupervision, RestsInSmoothModeOnlyWhenItSaysSo) {
    const auto use_smooth_mode = [&](bool on) {
        settings.store_setting_value("activeVisualConfig", Json::object({{"smoothModeEnabled", on}})).value();
        reconcile();
    };
    serve();
    reconcile();
    // One that was there already has a window of its own, so it can only be ended.
    use_smooth_mode(true);
    EXPECT_EQ(asked("/shutdown"), 1);
    // The scripted server still answers, so with the mode off again the next pass can take the
    // sidecar up as it did at first.
    use_smooth_mode(false);
    EXPECT_EQ(status(), "running");
}

TEST_F(SidecarSupervision, LetsGoOfOneThatNoLongerAnswers) {
    serve();
    reconcile();
    http.fail("GET http://127.0.0.1:8787/health", http_failure::connect);
    // The flag is looked at before each pass, so it must hold after none, one and two failures.
    // The third lets go, and the sidecar is dropped without being asked to shut down.
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(core.state.lock()->external) << i;
        run_supervisor_pass(scope, core, {});
    }
    EXPECT_FALSE(core.state.lock()->external);
    EXPECT_EQ(status(), "unavailable");
    EXPECT_EQ(asked("/shutdown"), 0);
}

TEST_F(SidecarSupervision, OneThatWasGivenUpIsToldOfOnce) {
    {
        const auto state = core.state.lock();
        state->wanted = true;
        // All restarts are used up while the sidecar is still wanted, so further failures can lead
        // to nothing but giving up.
        state->restart_count = max_restarts;
    }
    // run() is asked anew at each call, so the failure belongs to the current run and isn't passed
    // over as a late answer from an earlier one.
    const auto fail_once = [&] { handle_poll_failure(scope, core, "connect", run()); };
    for (int i = 0; i < 3; ++i) fail_once();
    EXPECT_EQ(status(), "failed");
    told.clear();
    fail_once();
    EXPECT_EQ(status(), "failed");
    EXPECT_THAT(told, IsEmpty());

    // It says that it is well, and has nothing to show.
    core.state.lock()->status = "running";
    fail_once();
    EXPECT_EQ(last_said["status"], Json("failed"));
    EXPECT_THAT(told, ElementsAre("ostrel-health"));

    serve();
    core.state.lock()->restart_count = 0;  // as for the next match
    // With a restart to spare again, this failure is answered by using it: the count goes from 0
    // to 1.
    fail_once();
    EXPECT_EQ(core.state.lock()->restart_count, 1u);
}

TEST_F(SidecarSupervision, AnAnswerMayBeHeldUntilTheNextFrame) {
    settings.store_setting_value("activeVisualConfig", parsed(R"({"ostrelFps": 1})")).value();
    serve();
    reconcile();
    run_supervisor_pass(scope, core, "a:1");
    // held points into this local copy, which therefore has to stay alive as long as held is used.
    const auto requests = http.seen();
    const auto held = std::ranges::find_if(
        requests, [](const HttpRequest& request) { return request.url.ends_with("/health?afterPublication=a:1"); });
    ASSERT_NE(held, requests.end());
    // At one frame a second the answer may be held for most of 1000 ms. The request has to allow
    // for that on top of the usual limit, or it would be cut off while the sidecar is merely
    // waiting.
    EXPECT_GT(held->limits.total, 900ms + SidecarCore::usual_limit);
}

TEST_F(SidecarSupervision, EachOneIsToldWhichWindowIsTheGames) {
    const auto times_told = [&] { return http.times_seen("POST http://127.0.0.1:8787/capture-target"); };
    serve();
    http.answer("POST http://127.0.0.1:8787/capture-target", Json());
    bridge.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{.kind = "game", .bounds = {0, 0, 1280, 720}};
    reconcile();
    for (int i = 0; i < 2; ++i) run_supervisor_pass(scope, core, {});
    EXPECT_EQ(times_told(), 1);
    // The window stays the same, but a newly started sidecar knows nothing of it. What was told to
    // the one before must not count for the next, so the number goes from 1 to 2.
    stop_sidecar(scope, core, Demand::keep);
    start_sidecar(scope, core, "manual_restart");
    run_supervisor_pass(scope, core, {});
    EXPECT_EQ(times_told(), 2);
}

TEST_F(SidecarSupervision, AnswersAfterARestartChangeNothing) {
    serve();
    reconcile();
    const SidecarRun old = run();
    // The reset makes old the mark of an earlier run. A timeout that arrives for it late must
    // neither count as an error of the present run nor change its status.
    core.state.lock()->freshness.reset();
    handle_poll_failure(scope, core, "timed_out", old);
    EXPECT_EQ(core.state.lock()->consecutive_errors, 0u);
    EXPECT_EQ(status(), "running");
}

TEST(CaptureTarget, IsTheGamesWindow) {
    const auto chosen = [](WindowInfo window) { return choose_capture_target(window).status; };
    // The kind is capitalised here and small in the test above, and both are taken for the game. A
    // negative left edge is valid too, since a window may reach beyond the screen.
    const WindowInfo game{
        .handle = "0x1a", .process_name = "League of Legends.exe", .kind = "Game", .bounds = {-10, 20, 1280, 720}};
    EXPECT_EQ(chosen(game), "ready");
    EXPECT_EQ(choose_capture_target({}).status, "ostrel_no_game_target");
    EXPECT_EQ(chosen({.process_name = "LeagueClient.exe", .kind = "client"}), "ostrel_target_not_game");
    WindowInfo changed = game;
    changed.bounds.width = 0;
    EXPECT_EQ(chosen(changed), "ostrel_empty_target_bounds");
    // The width is still 0, so two reasons apply at once; being minimized is the one reported.
    changed.is_minimized = true;
    EXPECT_EQ(chosen(changed), "ostrel_target_minimized");

    EXPECT_THAT(
        launch_arguments({"/ostrel.exe", "/config.json"}, 8787, 2.5, choose_capture_target(game).target, "/r"),
        ElementsAre("--config", "/config.json", "--host", "127.0.0.1", "--port", "8787", "--fps", "2.50",
                    "--capture-authority", "tarnivel", "--target-hwnd", "0x1a", "--target-left", "-10", "--target-top",
                    "20", "--target-width", "1280", "--target-height", "720", "--ready-file", "/r"));
    // Without a configuration file and a target their options are left out altogether. A rate of
    // 2.5 was written as 2.50 above, while the whole number 4 stays 4.
    EXPECT_THAT(launch_arguments({"/ostrel.exe"}, 8787, 4, {}, "/r"),
                ElementsAre("--host", "127.0.0.1", "--port", "8787", "--fps", "4", "--capture-authority", "tarnivel",
                            "--ready-file", "/r"));
}

TEST(StartupRetry, WaitsLongerAfterEachFailure) {
    const TimePoint now;
    StartupRetry retry;
    // The wait doubles from 5 to 40 seconds and then stops at 60 instead of 80. An hour is longer
    // than all of these, so the refusal after the fifth failure comes from their number and not
    // from a wait still running.
    for (const Duration delay : {5s, 10s, 20s, 40s, 60s}) {
        EXPECT_TRUE(startup_attempt_allowed(retry, now + 1h));
        record_startup_failure(retry, now, StartFailure::failed);
        EXPECT_EQ(*retry.next_attempt_at, now + delay);
    }
    EXPECT_FALSE(startup_attempt_allowed(retry, now + 1h)) << "after five in a row";
    StartupRetry missing;
    // A missing executable has a wait of its own: 30 seconds already after the first failure,
    // where another failure would give 5.
    record_startup_failure(missing, now, StartFailure::missing_executable);
    EXPECT_FALSE(startup_attempt_allowed(missing, now + 29'999ms));
    EXPECT_TRUE(startup_attempt_allowed(missing, now + 30s));
}

TEST(FrameToken, OnlyWholeTokensOfSlowSidecarsCount) {
    const std::string token = "0123456789abcdefABCDEF0123456789:42";
    // Builds a health answer that is fine but for what the caller changes; a flag, if named, is
    // set to false.
    const auto health = [&](const std::string& text, double fps, const char* flag = "") {
        Json document = parsed(R"({"running": true, "ok": true, "has_state": true})");
        document.set("sourceTargetFps", fps);
        document.set("frameWaitToken", text);
        if (*flag) document.set(flag, false);
        return document;
    };
    EXPECT_EQ(frame_wait_token(health(token, 4)), token);
    // A token is 32 hexadecimal digits, a colon and a decimal number. Refused are a rate above 4
    // or of 0, a flag that is false, 31 digits, no number after the colon, a letter beyond f, a
    // plus sign, and 21 nines, which don't fit into 64 bits.
    const Json refused[] = {health(token, 4.5),
                            health(token, 0),
                            health(token, 4, "running"),
                            health(token, 4, "ok"),
                            health(token.substr(1), 4),
                            health(token.substr(0, 33), 4),
                            health("g" + token.substr(1), 4),
                            health(token.substr(0, 33) + "+42", 4),
                            health(token.substr(0, 33) + std::string(21, '9'), 4)};
    for (const Json& document : refused) EXPECT_EQ(frame_wait_token(document), "") << document.to_text();

    // The time given is taken off a fixed wait: 250 - 40 = 210 ms with both tokens there, 125 - 40
    // = 85 ms without the first. 300 ms is more than either, and the result stops at 0 instead of
    // turning negative.
    EXPECT_EQ(frame_wait_delay(token, token, 40ms), 210ms);
    EXPECT_EQ(frame_wait_delay("", token, 40ms), 85ms);
    EXPECT_EQ(frame_wait_delay(token, "", 300ms), 0ms);
}

TEST(SidecarConfiguration, ReadsTheEnvironmentAndTheUser) {
    const test::TemporaryFolder folder;
    const auto config = [&](const char* visuals) {
        const Json document = Json::object({{"activeVisualConfig", parsed(visuals)}});
        return effective_sidecar_config({folder.path() / "settings.json", settings::SettingsDocument(document)});
    };
    // A rate is held between 1 and 10, so 0.5 becomes 1 and the user's 12 becomes 10. Spaces
    // around a number are allowed, and an empty variable gives 4. The user's setting outranks the
    // variable, but one that is no number falls back to the variable, here 2, without a look at
    // ostrel_fps.
    const struct {
        const char *variable, *visuals;
        double fps;
    } rates[] = {{"0.5", "{}", 1},
                 {" 2.5 ", "{}", 2.5},
                 {"NaN", "{}", 1},
                 {"", "{}", 4},
                 {"2", R"({"ostrelFps": 12})", 10},
                 {"2", R"({"ostrelFps": "x", "ostrel_fps": 6})", 2}};
    for (const auto& rate : rates) {
        const test::Variable variable("TARNIVEL_OSTREL_FPS", rate.variable);
        EXPECT_EQ(config(rate.visuals).fps, rate.fps) << rate.variable << rate.visuals;
    }
    // Spaces and a plus sign are accepted. What is no port, like 70000 with its excess over 65535,
    // gives the default 8787.
    for (const auto& [text, port] :
         {std::pair{" 9000 ", 9000}, {"+8790", 8790}, {"70000", 8787}, {"-1", 8787}, {"+", 8787}}) {
        const test::Variable variable("TARNIVEL_OSTREL_PORT", text);
        EXPECT_EQ(sidecar_env_port(), port) << text;
    }
    // The text "false" is not the boolean, so it doesn't switch anything off.
    EXPECT_TRUE(config(R"({"ostrelEnabled": "false"})").enabled);
    EXPECT_FALSE(config(R"({"ostrelEnabled": false})").enabled);
    // The two variables treat an unclear word in opposite ways: "maybe" disables under the first
    // name and has no effect under the second.
    for (const auto& [name, value, off] : {std::tuple{"TARNIVEL_OSTREL_DISABLED", " FALSE ", false},
                                           {"TARNIVEL_OSTREL_DISABLED", "maybe", true},
                                           {"DOVRANE_DISABLE_OSTREL", "yes", true},
                                           {"DOVRANE_DISABLE_OSTREL", "maybe", false}}) {
        const test::Variable variable(name, value);
        EXPECT_EQ(sidecar_disabled_by_env(), off) << name << value;
    }
}

}
}
