/*
 * Sets up the whole coach for tests, with a hand-driven clock, scripted HTTP answers and settings
 * kept in a temporary folder. The constructor puts the bridge into a running match and registers a
 * local client whose messages are parsed into `told`. A test scripts what the game and the service
 * answer, calls `tick` for each step, and reads what came out with `told_of`. Nothing advances the
 * clock by itself, so the moment of a tick depends only on the ticks and advances before it.
 */
#pragma once
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/runtime/coach_tick.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/draft/build_plan/plan_runtime.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "support/captured.hpp"
#include "support/certificates.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"
#include "support/versioned_program.hpp"

namespace tarnivel::coach {

inline constexpr std::string_view match_data = "GET https://127.0.0.1:2999/liveclientdata/allgamedata";

// The whole coach, ticked by hand, in match 7001 on the usual map. Its tasks run beside it.
struct CoachTickTest : testing::Test {
    // Declaration order matters from here on: members are built top to bottom, and later ones take
    // references to earlier ones. `context` needs the application, bridge, settings and tasks, and
    // `coach` needs nearly all that stand above it.
    test::CapturedLog log;
    test::TemporaryFolder folder;
    ManualClock clock;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge{clock};
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument(Json::object())};
    test::ScriptedHttp http;
    TaskPool tasks{clock};
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    live_client::LiveClientPoll poll{http, bridge, settings};
    sidecar::SidecarManager sidecar{context, http};
    backend::Service backend{http, settings};
    CoachRuntime coach{context, sidecar, poll, backend};
    CoachTickStageTracker tracker;
    Guarded<std::vector<Json>> told;  // to local clients

    CoachTickTest() {
        application.managed().manage(std::make_shared<ReminderRuntime>());
        const fs::path authority = folder.path() / "authority.pem";
        replace_file(authority, test::local_certificate().certificate).value();
        settings.store_setting_value("liveClientAuthority", authority.string()).value();
        // This callback captures `this` and may run on another thread, so `told` is guarded by a
        // lock.
        bridge::register_ws_client(bridge, {.send = [this](std::shared_ptr<const std::string> text) {
                                       told.lock()->push_back(parsed(*text));
                                       return true;
                                   }});
        // The lock is held to the end of the constructor, so phase, session and ids appear
        // together. The id 7001 stands both in the session and in `gameflow_game_id`; a test that
        // moves to another match has to change both.
        const auto inner = bridge.inner.lock();
        inner->raw_gameflow_phase = "InProgress";
        inner->gameflow_session = parsed(R"({"gameData": {"gameId": 7001, "queue": {"id": 420}}})");
        inner->gameflow_game_id = 7001;
        inner->map_id = 11;
    }
    // Tasks stop here, before any member is destroyed. `told`, `coach` and `backend` would
    // otherwise go first, while running tasks could still use them.
    ~CoachTickTest() override { tasks.stop_all(); }

    // What the service is asked by this path, as `http` names it
    std::string question(std::string_view path) const {
        return fmt::format("POST {}{}", backend.first_address(), path);
    }
    void sign_in() { settings.store_setting_value("authSession", Json::object({{"token", "t"}})).value(); }
    // The same riotId is given for the active player and in the player list, which ties that
    // player to a team. Calling this again gives a new answer with another game time.
    void show_match(double game_time) {
        http.answer(
            match_data,
            Json::object(
                {{"activePlayer", Json::object({{"riotId", "Me#1"}})},
                 {"allPlayers", Json::array({parsed(R"({"riotId": "Me#1", "team": "ORDER"})")})},
                 {"gameData", Json::object({{"gameTime", game_time}, {"mapNumber", 11}, {"gameMode", "CLASSIC"}})}}));
    }
    // The game's own program, which has this version. As a Windows program it runs in another one, whose name isn't its
    // own.
    ChildProcess run_game(std::uint32_t major, std::uint32_t minor) {
        application.managed().manage(
            std::make_shared<draft::BuildPlanRuntime>(context, backend, [] { return Json(); }));
        const std::string name = "League of Legends.exe";
        const fs::path program = folder.write(name, test::versioned_program(major, minor, 641, 5178));
        // The shell is copied under the loader's name, with symbolic links resolved first. It runs
        // `read line`, so it stays alive waiting for input, and the game's name is merely its
        // `$0`.
        fs::copy_file(fs::canonical("/bin/sh"), folder.path() / "wine64-preloader");
        ChildProcess game = ChildProcess::start({.path = folder.path() / "wine64-preloader",
                                                 .arguments = {"-c", "read line", name},
                                                 .folder = folder.path()})
                                .value();
        const std::uint32_t process = game.process().pid();
        // The started process needs a moment before its path can be read as the game's program
        // instead of the copied shell, hence the wait.
        EXPECT_TRUE(test::eventually([&] { return process_image_path(process) == program; }));
        bridge.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{.process_id = process, .process_name = name};
        return game;
    }
    // The clock moves after the tick, so the first tick runs at the current time and the third one
    // 4 seconds later.
    void tick() {
        run_coach_tick(coach, {Scope(clock), tracker, std::make_shared<std::atomic<bool>>(true)}).value();
        clock.advance(2s);
    }
    // Values come back in the order they were sent, and an empty list means that no message had
    // this type.
    std::vector<Json> told_of(std::string_view type, std::string_view pointer) {
        std::vector<Json> values;
        const auto all = told.lock();
        for (const Json& message : *all)
            if (message["type"].as_text() == type) values.push_back(message["data"].at_pointer(pointer));
        return values;
    }
};

}
