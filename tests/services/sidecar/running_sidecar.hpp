/*
 * Puts a whole SidecarCore together from a manual clock, scripted HTTP answers, a captured log and
 * settings in a temporary folder. On construction a player is signed in and a game is in progress;
 * a test then calls serve if a sidecar should answer, drives core, and reads the outcome from
 * asked, status, run and told.
 */
#pragma once
#include <string>
#include <vector>
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/settings.hpp"
#include "services/sidecar/sidecar_core.hpp"
#include "support/captured.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::sidecar {

// The supervision of a signed-in player's sidecar, on a clock that stands still; what the sidecar answers is scripted.
struct RunningSidecar {
    RunningSidecar() {
        sign_in("t");
        // This callback and the one given to core both capture this, so the object must stay where
        // it was built.
        application.managed().manage(std::make_shared<bridge::AllWindowEventTap>(
            bridge::AllWindowEventTap{[this](std::string_view channel, const Json& said) {
                told.emplace_back(channel);
                last_said = said;
            }}));
        set_phase("InProgress");
    }

    void sign_in(std::string_view token) {
        settings.store_setting_value("authSession", Json::object({{"token", token}})).value();
    }
    void set_phase(std::string_view phase) { bridge.inner.lock()->raw_gameflow_phase = phase; }

    // One that serves already
    void serve(const std::string& frame = "null") {
        http.answer("GET http://127.0.0.1:8787/protocol", parsed(R"({"service": "der-izurud",
                               "endpoints": {"shutdown": "/shutdown", "capture_target": "/capture-target"}})"));
        // has_state follows the text of the frame, so that health and state agree: the default
        // "null" means there is no picture yet.
        http.answer("GET http://127.0.0.1:8787/health",
                    Json::object({{"ok", true}, {"running", true}, {"has_state", frame != "null"}}));
        http.answer("GET http://127.0.0.1:8787/state", parsed(frame));
        http.answer("GET http://127.0.0.1:8787/shutdown", Json());
    }
    int asked(std::string_view path) { return http.times_seen(fmt::format("GET http://127.0.0.1:8787{}", path)); }
    std::string status() { return core.state.lock()->status; }
    // Both values are read under one lock and so belong to the same run; a port of 0 stands for
    // none.
    SidecarRun run() {
        const auto state = core.state.lock();
        return {state->freshness.generation(), state->port.value_or(0)};
    }

    ManualClock clock;
    test::CapturedLog log;
    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument(Json::object())};
    bridge::BridgeState bridge{clock};
    Application application{ApplicationOptions()};
    test::ScriptedHttp http;
    TaskPool tasks{clock};
    std::vector<std::string> told;  // the events for all windows
    Json last_said;
    bool calibrates_minimap = false;
    // Is given the members above and must stay below them, since members are built in this order
    // and destroyed in reverse. The flag is read at each call, so a test can switch it midway.
    SidecarCore core{
        {application, bridge, settings, tasks}, http, {.calibrates_minimap = [this] { return calibrates_minimap; }}};
    const Scope scope{clock};
};

}
