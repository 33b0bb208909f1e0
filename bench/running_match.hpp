/*
 * Sets up a whole recording in one struct: settings, bridge, scripted HTTP, coach and recorder,
 * joined as a match in progress. The constructor fills in the account, the game and the plan and
 * sets the game's answer through play(). After that each tick() moves the clock on and runs the
 * recorder's session once.
 */
#pragma once
#include "base/core/atomic_file.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/sample_annotator.hpp"
#include "data_folder.hpp"
#include "game_snapshot.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/recording/recording.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/settings/account_identity.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "support/net/scripted_http.hpp"

namespace tarnivel::recording {

// A document as large as the plan of a match
inline Json match_plan() {
    // 200 phases, 30.5 seconds apart, from 0 to 6069.5.
    Json phases = Json::array();
    for (int i = 0; i < 200; ++i)
        phases.push(Json::object({{"id", fmt::format("phase_{}", i)},
                                  {"title", "What to do next, and why it matters now"},
                                  {"gameTime", 30.5 * i},
                                  {"evidence", Json::object({{"lane", "mid"}, {"confidence", 0.75}})}}));
    return Json::object({{"phases", std::move(phases)}});
}

// A ranked match that is being recorded, with all that the coach knows
struct RunningMatch {
    // The order of the members matters: each is built from references to those above it, and they
    // are destroyed from the bottom up.
    const DataFolder data;
    ManualClock clock;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge{clock};
    settings::Settings settings{
        data.path() / "settings.json",
        settings::SettingsDocument(Json::object({{"authSession", Json::object({{"token", "t"}, {"user", "lena"}})},
                                                 {"liveClientAuthority", (data.path() / "authority.pem").string()}}))};
    test::ScriptedHttp http;
    TaskPool tasks;
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    live_client::LiveClientPoll poll{http, bridge, settings};
    sidecar::SidecarManager sidecar{context, http};
    backend::Service service{http, settings};
    coach::CoachRuntime coach{context, sidecar, poll, service};
    RecordingRuntime runtime{context, poll};
    std::uint64_t elapsed_ms = 0;

    RunningMatch() {
        // The settings above already name this path, so the file has to be there before the first
        // tick.
        replace_file(data.path() / "authority.pem", "PEM").value();
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("me");
        bridge::set_gameflow_phase(bridge, "InProgress", "ws");
        bridge::set_gameflow_session(bridge,
                                     parse_json(R"({"gameData": {"gameId": 7001, "queue": {"id": 420}}})").value());
        // The pointer shares an empty owner, so it refers to the coach without ever deleting it;
        // the coach stays a member of this struct.
        application.managed().manage(std::shared_ptr<coach::CoachRuntime>(std::shared_ptr<void>(), &coach));
        *runtime.recorder().annotator.lock() = coach::sample_annotator(context);
        bridge.area<bridge::MatchDocuments>().lock()->coach_plan = match_plan();
        play(900);
    }
    // The pool is declared before the coach and the recorder and so outlives them. Its tasks are
    // stopped here, while what they may use still exists.
    ~RunningMatch() { tasks.stop_all(); }

    void play(double game_time) {
        Json match = parse_json(game_snapshot()).value();
        match.member("gameData").set("gameTime", game_time);
        match.member("gameData").set("mapNumber", 11);
        http.answer("GET https://127.0.0.1:2999/liveclientdata/allgamedata", match);
    }
    // A sample is due each time.
    void tick() {
        // Clock and elapsed time move by the same four seconds: 4000 ms after the first tick, 8000
        // after the second. The game time stays where play() left it.
        clock.advance(4s);
        elapsed_ms += 4000;
        prepare_and_run_session(runtime.recorder(), Scope(clock), elapsed_ms).value();
    }
};

}
