#include "services/mayhem/fullscreen_notice.hpp"
#include <gtest/gtest.h>
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::mayhem {
namespace {

TEST(FullscreenNotice, HoldsForOneMatch) {
    const test::TemporaryFolder folder;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge;
    auto play = [&](int game_id) {
        bridge.inner.lock()->gameflow_session = Json::object({{"gameData", Json::object({{"gameId", game_id}})}});
    };
    play(7);
    settings::Settings settings(folder.path() / "settings.json", settings::SettingsDocument(Json::object()));
    TaskPool tasks;
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    const std::string draft = "ChampSelect", match = "InProgress", reconnect = "Reconnect";

    auto blocked_after = [&](const std::string& from, const std::string& to, bool changed = true) {
        const Json record = Json::object({{"blockedAtMs", 1}, {"gameId", 7}, {"suppressed", true}});
        settings.store_setting_value("mayhemExclusiveFullscreenNotice", record).value();
        release_fullscreen_notice(context, {.old_phase = from, .phase = to, .effective_phase = to, .changed = changed});
        const auto left = settings.read_setting_value("mayhemExclusiveFullscreenNotice");
        EXPECT_EQ((*left)["suppressed"], Json(true)) << "the user's own choice stays";
        return left->contains("blockedAtMs");
    };
    EXPECT_FALSE(blocked_after(draft, match));
    EXPECT_TRUE(blocked_after(match, reconnect)) << "the same match";
    EXPECT_TRUE(blocked_after(draft, match, false));
    EXPECT_TRUE(blocked_after(match, draft));
    play(8);
    EXPECT_FALSE(blocked_after(match, reconnect));
}

}
}
