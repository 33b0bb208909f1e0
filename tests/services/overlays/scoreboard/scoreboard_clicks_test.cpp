/*
 * Runs the scoreboard flash worker from a pointer event to a finished report, with a window on a
 * test display and a chat line drawn into its picture. The settings, game phase, tracked window
 * and listener have to be in place before the worker starts and the click is submitted. The worker
 * answers in its own time, so the test polls the listener before it compares what was heard.
 */
#include "services/overlays/scoreboard/scoreboard_clicks.hpp"
#include <gmock/gmock.h>
#include "platform/tracker/window_info.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/overlay_test.hpp"
#include "services/overlays/scoreboard/enemy_flash_timers.hpp"
#include "support/display.hpp"
#include "support/drawn_text/drawn_text.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/net/match_story.hpp"
#include "support/patience.hpp"

namespace tarnivel::overlays {
namespace {

// Takes the place of the timers and writes a report down as "role champion source". The list is
// guarded because the worker fills it while the test looks.
struct HeardReports : EnemyFlashTimers {
    Match match() const override { return {test::story_at(300), {}}; }
    void handle_scoreboard_click_flash(const FlashReport& report) override {
        heard.lock()->push_back(fmt::format("{} {} {}", report.role, report.champion, report.source));
    }
    Guarded<std::vector<std::string>> heard;
};

// With the game's real window and the real models
TEST(ScoreboardClicks, AreReadInTheGamesOwnChat) {
    const test::Display display(1920, 1080);
    const test::Variable screen("DISPLAY", display.name());
    test::TemporaryFolder folder;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    settings.store_setting_value("authSession", Json::object({{"token", "t"}})).value();
    bridge::BridgeState state{system_clock()};
    state.inner.lock()->raw_gameflow_phase = "InProgress";
    Application application{{}};
    const auto timers = std::make_shared<HeardReports>();
    // Registered under the interface type, while the test keeps its own pointer to read the list.
    application.managed().manage(std::shared_ptr<EnemyFlashTimers>(timers));

    test::ScriptedGameWindow game({0, 0, 1920, 1080});
    BgrFrame picture{1920, 1080, std::vector<std::uint8_t>(std::size_t{1920 * 1080 * 3}, 30)};
    // The background 0x1E1E1E is 30 in each channel, the same as the picture's fill, so the pasted
    // line shows no edge.
    const BgrFrame line =
        test::draw_text({.text = "Tester (Ahri): Darius Flash", .width = 400, .size = 18, .background = 0x1E1E1E});
    test::put_picture(picture, line, 30, 700);
    game.show(picture.width, picture.height, picture.pixels);
    ASSERT_TRUE(game.wait_for("focused"));

    const WindowId window = active_window().value();
    state.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{.handle = fmt::format("{:#x}", window),
                                                                    .process_id = find_window(window).value().pid,
                                                                    .process_name = "League of Legends.exe",
                                                                    .is_foreground = true};
    TaskPool tasks;
    start_scoreboard_flash_worker({application, state, settings, tasks});
    const TimePoint now = system_clock().now();
    // The point lies in the first scoreboard row, which would also name the top lane; "chat_ocr"
    // in the report shows that the text decided it.
    submit_scoreboard_pointer_event({window, now, ScoreboardPointerEvent::Point{1008, 380}});
    EXPECT_TRUE(test::eventually([&] { return !timers->heard.lock()->empty(); }));
    EXPECT_THAT(timers->heard.copy(), testing::ElementsAre("TOP Darius chat_ocr"));
}

}
}
