/*
 * Checks the notice that exclusive fullscreen keeps the overlay from seeing the game, through its
 * whole life. A detector decides that capture is blocked and stores the time under one setting,
 * the status function turns that setting and the current phase into a kind of notice, and
 * acknowledging or starting another match ends it. The wish to suppress the notice lies in the
 * same setting and has to survive each of these steps.
 */
#include "services/mayhem/fullscreen_notice.hpp"
#include <gtest/gtest.h>
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "support/client_link/running_link.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::mayhem {
namespace {

TEST(FullscreenNotice, HoldsForOneMatch) {
    const test::TemporaryFolder folder;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge;
    // Only the game id of the session matters here; it is compared with the 7 in the stored
    // record.
    auto play = [&](int game_id) {
        bridge.inner.lock()->gameflow_session = Json::object({{"gameData", Json::object({{"gameId", game_id}})}});
    };
    play(7);
    settings::Settings settings(folder.path() / "settings.json", settings::SettingsDocument(Json::object()));
    TaskPool tasks;
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    const GamePhase draft = GamePhase::champ_select, match = GamePhase::in_progress, reconnect = GamePhase::reconnect;

    auto blocked_after = [&](GamePhase from, GamePhase to, bool changed = true) {
        // A fresh record for game 7 is written on each call, so no case depends on the one before.
        // The result is true when the block is still there afterwards.
        const Json record = Json::object({{"blockedAtMs", 1}, {"gameId", 7}, {"suppressed", true}});
        settings.store_setting_value("mayhemExclusiveFullscreenNotice", record).value();
        release_fullscreen_notice(context, {.old_phase = from, .phase = to, .effective_phase = to, .changed = changed});
        const auto left = settings.read_setting_value("mayhemExclusiveFullscreenNotice");
        EXPECT_EQ((*left)["suppressed"], Json(true)) << "the user's own choice stays";
        return !(*left)["blockedAtMs"].is_null();
    };
    // Entering a match from champion select releases the block even though the id is the same.
    EXPECT_FALSE(blocked_after(draft, match));
    EXPECT_TRUE(blocked_after(match, reconnect)) << "the same match";
    // The same step without a real change of phase releases nothing.
    EXPECT_TRUE(blocked_after(draft, match, false));
    EXPECT_TRUE(blocked_after(match, draft));
    play(8);
    // Reconnecting normally keeps the block, but the match is now 8 while the record belongs to 7.
    EXPECT_FALSE(blocked_after(match, reconnect));
}

TEST(FullscreenNotice, IsShownBetweenGamesUntilItWasRead) {
    const test::TemporaryFolder folder;
    settings::Settings settings(folder.path() / "settings.json", settings::SettingsDocument());
    // The defaults are the case in which a notice is due: not in a game, window in fullscreen. A
    // dash means that none is shown.
    const auto shown = [&](std::string_view phase, bool in_game = false,
                           std::optional<GameWindowMode> mode = GameWindowMode::fullscreen) {
        const Json status = fullscreen_notice_status(settings, {game_phase_named(phase), in_game, mode});
        return std::string(status["exclusiveFullscreenNoticeKind"].as_text().value_or("-"));
    };
    EXPECT_EQ(shown("Lobby"), "-");
    EXPECT_FALSE(acknowledge_fullscreen_notice(settings, {.kind = "postgame"})) << "there was none";

    settings.commit_setting_value("mayhemExclusiveFullscreenNotice", Json::object({{"blockedAtMs", 5}})).value();
    // The stored block shows up in the lobby, but not while matchmaking runs or a game is on.
    EXPECT_EQ(shown("Lobby"), "postgame");
    EXPECT_EQ(shown("Matchmaking"), "-");
    EXPECT_EQ(shown("Lobby", true), "-");
    EXPECT_EQ(shown("ChampSelect"), "champ_select");
    // In champion select the window mode decides, and an unknown mode is not taken for fullscreen.
    EXPECT_EQ(shown("ChampSelect", false, GameWindowMode::borderless), "-");
    EXPECT_EQ(shown("ChampSelect", false, std::nullopt), "-");

    // An acknowledgement has to name the right kind and the very block that was shown; 4 is not
    // the stored 5, so a late click can't dismiss another block.
    EXPECT_FALSE(acknowledge_fullscreen_notice(settings, {.kind = "postgame", .blocked_at_ms = 4}));
    EXPECT_FALSE(acknowledge_fullscreen_notice(settings, {.kind = "lobby", .blocked_at_ms = 5}));
    EXPECT_TRUE(acknowledge_fullscreen_notice(settings, {.kind = "postgame", .blocked_at_ms = 5}));
    EXPECT_EQ(shown("Lobby"), "-");
    // Reading the postgame notice silences the lobby only; champion select still warns, since it
    // goes by the window mode.
    EXPECT_EQ(shown("ChampSelect"), "champ_select");
    EXPECT_TRUE(acknowledge_fullscreen_notice(settings, {.kind = "postgame", .blocked_at_ms = 5, .suppress = true}));
    // The same block may be acknowledged again, and leaving out suppress this time doesn't take
    // the earlier wish back.
    EXPECT_TRUE(acknowledge_fullscreen_notice(settings, {.kind = "postgame", .blocked_at_ms = 5}));
    EXPECT_EQ(shown("ChampSelect"), "-") << "the wish to hear no more of it stays";
}

TEST(FullscreenNotice, BeginsAfterTenSecondsWithoutAPicture) {
    using enum CaptureStatus;
    lcu::ScriptedLink around;
    const bridge::ServiceContext context = around.context();
    FullscreenBlockDetector detector;
    const auto blocked = [&](CaptureStatus failure, bool fullscreen = true) {
        return detector.note_capture_blocked(context, failure, fullscreen);
    };
    // The first failure starts the count. At 9.9 seconds it is too early, and capture_not_ready
    // neither resets the count nor completes it. At exactly 10 seconds the block is reported,
    // once.
    EXPECT_FALSE(blocked(capture_unavailable));
    around.clock.advance(9900ms);
    EXPECT_FALSE(blocked(capture_unavailable));
    EXPECT_FALSE(blocked(capture_not_ready)) << "says nothing either way";
    around.clock.advance(100ms);
    EXPECT_TRUE(blocked(capture_unavailable));
    EXPECT_FALSE(blocked(capture_unavailable)) << "told already";
    const auto stored = [&] { return around.settings.read_setting_value("mayhemExclusiveFullscreenNotice"); };
    EXPECT_FALSE((*stored())["blockedAtMs"].is_null());
    clear_fullscreen_block(around.settings);
    EXPECT_TRUE((*stored())["blockedAtMs"].is_null());

    // After a reset the detector has forgotten that it already told of a block, so it can count
    // again.
    detector.reset();
    EXPECT_FALSE(blocked(capture_unavailable));
    // A minimised window explains the missing picture and ends the count, so the failure ten
    // seconds later is a first one again.
    EXPECT_FALSE(blocked(window_minimized));
    around.clock.advance(10s);
    EXPECT_FALSE(blocked(capture_unavailable)) << "begins anew";
}

}
}
