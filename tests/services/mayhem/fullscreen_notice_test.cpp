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
        return !(*left)["blockedAtMs"].is_null();
    };
    EXPECT_FALSE(blocked_after(draft, match));
    EXPECT_TRUE(blocked_after(match, reconnect)) << "the same match";
    EXPECT_TRUE(blocked_after(draft, match, false));
    EXPECT_TRUE(blocked_after(match, draft));
    play(8);
    EXPECT_FALSE(blocked_after(match, reconnect));
}

TEST(FullscreenNotice, IsShownBetweenGamesUntilItWasRead) {
    const test::TemporaryFolder folder;
    settings::Settings settings(folder.path() / "settings.json", settings::SettingsDocument());
    const auto shown = [&](std::string_view phase, bool in_game = false,
                           std::optional<GameWindowMode> mode = GameWindowMode::fullscreen) {
        const Json status = fullscreen_notice_status(settings, {phase, in_game, mode});
        return std::string(status["exclusiveFullscreenNoticeKind"].as_text().value_or("-"));
    };
    EXPECT_EQ(shown("Lobby"), "-");
    EXPECT_FALSE(acknowledge_fullscreen_notice(settings, {.kind = "postgame"})) << "there was none";

    settings.commit_setting_value("mayhemExclusiveFullscreenNotice", Json::object({{"blockedAtMs", 5}})).value();
    EXPECT_EQ(shown("Lobby"), "postgame");
    EXPECT_EQ(shown("Matchmaking"), "-");
    EXPECT_EQ(shown("Lobby", true), "-");
    EXPECT_EQ(shown("ChampSelect"), "champ_select");
    EXPECT_EQ(shown("ChampSelect", false, GameWindowMode::borderless), "-");
    EXPECT_EQ(shown("ChampSelect", false, std::nullopt), "-");

    EXPECT_FALSE(acknowledge_fullscreen_notice(settings, {.kind = "postgame", .blocked_at_ms = 4}));
    EXPECT_FALSE(acknowledge_fullscreen_notice(settings, {.kind = "lobby", .blocked_at_ms = 5}));
    EXPECT_TRUE(acknowledge_fullscreen_notice(settings, {.kind = "postgame", .blocked_at_ms = 5}));
    EXPECT_EQ(shown("Lobby"), "-");
    EXPECT_EQ(shown("ChampSelect"), "champ_select");
    EXPECT_TRUE(acknowledge_fullscreen_notice(settings, {.kind = "postgame", .blocked_at_ms = 5, .suppress = true}));
    EXPECT_TRUE(acknowledge_fullscreen_notice(settings, {.kind = "postgame", .blocked_at_ms = 5}));
    EXPECT_EQ(shown("ChampSelect"), "-") << "the wish to hear no more of it stays";
}

}
}
