/*
 * Gives telemetry tests a signed-in player with settings, bridge, tasks and a clock that the test
 * moves by hand. The current user is set outside the object, for the whole process, so the
 * destructor has to clear it for the next test.
 */
#pragma once
#include <gtest/gtest.h>
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/telemetry/consent/gates.hpp"
#include "services/telemetry/consent/preference_store.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::telemetry {

// Lena, signed in, with her League client in the lobby
struct TelemetryPlayer {
    TelemetryPlayer() {
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("lenas-own");
        bridge::set_gameflow_phase(bridge, "Lobby", "ws");
    }
    // Tasks are stopped first, so that none of them runs on while the user is being cleared.
    ~TelemetryPlayer() {
        tasks.stop_all();
        settings::set_current_user_scope("");
        settings::set_current_account_puuid("");
    }

    void store(std::string_view key, Json value) { settings.commit_setting_value(key, std::move(value)).value(); }
    Json stored() const { return Json(settings.read_setting_value("gameTelemetry")["accounts"][user]); }
    StoredPreference change(const std::function<Result<>(AccountPreference&)>& change) {
        return update_account_preference(settings, user, now_ms(), change).value();
    }
    std::uint64_t now_ms() { return clock.unix_ms_u64(); }

    // The order of the members matters: the folder exists before APPDATA points to it, APPDATA is
    // set before the application is built, and the context comes last because it takes the others.
    const std::string user = settings::user_scope_key_for_identity("lena");
    ManualClock clock;
    const test::TemporaryFolder folder;
    const test::Variable data{"APPDATA", folder.path()};
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge{clock};
    settings::Settings settings{
        folder.path() / "settings.json",
        settings::SettingsDocument(parsed(R"({"authSession": {"token": "lenas-token", "user": "Lena"}})"))};
    TaskPool tasks{clock};
    const bridge::ServiceContext context{application, bridge, settings, tasks};
};

}
