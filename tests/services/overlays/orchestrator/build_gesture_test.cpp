/*
 * Checks dragging and zooming the build overlay in a running match. A gesture is begun at a point
 * on the overlay and yields a handle for the later moves, zooms and the end. Until the end its
 * changes live in a preview inside BuildPreferences, and only then do they reach the settings. The
 * tests therefore compare shown(), the preview's effect, with saved(), which reads the settings.
 */
#include "services/overlays/orchestrator/build_gesture.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/scripted_desktop.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

// The overlay stands at (1080, 754) and is 260 by 92 pixels large.
struct BuildGesture : testing::Test {
    // Sets up what a gesture needs to begin: a signed-in user, a visible overlay, a running match
    // on map 11 and the game in the foreground.
    BuildGesture() {
        settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        desktop.windows["overlay-build"].visibility = OverlayDesktop::Visibility::visible;
        play(7001);
        follow(game);
    }
    void play(int game_id) {
        const auto inner = state.inner.lock();
        inner->raw_gameflow_phase = "InProgress";
        inner->map_id = 11;
        inner->gameflow_session = Json::object({{"gameData", Json::object({{"gameId", game_id}})}});
    }
    void follow(const WindowInfo& window) { state.area<bridge::TrackedWindow>().lock()->latest = window; }
    Json saved() const { return load_build_overlay_preferences(settings); }
    Json shown() const { return preferences.effective_build_overlay_preferences(); }

    WindowInfo game{.process_name = "League of Legends.exe", .is_foreground = true, .bounds = {0, 0, 1920, 1080}};
    test::TemporaryFolder folder;
    ManualClock clock;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    bridge::BridgeState state{clock};
    ScriptedDesktop desktop;
    BuildPreferences preferences{settings, clock, state.scoreboard_key_notify, [](auto&&...) {}};
    BuildGestures gestures{{desktop, state, settings, preferences}};
};

TEST_F(BuildGesture, MovesAndScalesAndIsSavedAtItsEnd) {
    desktop.screens.front().scale = 2;  // the overlay is twice as large there, and stands at (950, 650)
    auto gesture = gestures.begin_build_overlay_gesture(1000, 700);
    ASSERT_TRUE(gesture);
    // The pointer went by -100 and -60 physical pixels. At scale 2 that makes offsets of -50 and
    // -30.
    EXPECT_TRUE(gestures.move_build_overlay_gesture(*gesture, 900, 640));
    EXPECT_EQ(shown()["offsetX"], Json(-50));
    EXPECT_EQ(shown()["offsetY"], Json(-30));

    EXPECT_TRUE(gestures.zoom_build_overlay_gesture(*gesture, 910, 650, 120));
    EXPECT_EQ(shown()["scale"], Json(1.06));
    // The zoom made (910, 650) the new starting point, so this adds 20 / 2 = 10 to -50. Counted
    // from the beginning of the gesture it would be (930 - 1000) / 2 = -35.
    EXPECT_TRUE(gestures.move_build_overlay_gesture(*gesture, 930, 650));
    EXPECT_EQ(shown()["offsetX"], Json(-40)) << "from where the wheel was turned";
    EXPECT_EQ(saved()["offsetX"], Json(0));

    gestures.end_build_overlay_gesture(*gesture);
    EXPECT_FALSE(preferences.is_build_overlay_preview_active());
    // Laying the expected values over the saved ones must change nothing, which leaves the other
    // preferences out of the comparison.
    EXPECT_EQ(changed(saved(), R"({"offsetX":-40,"offsetY":-30,"scale":1.06})"), saved());
}

TEST_F(BuildGesture, ScalesByFourNotchesAtMost) {
    auto gesture = gestures.begin_build_overlay_gesture(1100, 800);
    ASSERT_TRUE(gesture);
    // A notch is 120 and multiplies the scale by 1.06; half a notch gives the root of that, 1.03.
    // The ten notches of 1200 count as four, a factor of 1.2625: 1.03 becomes 1.3, the next step
    // stops at 1.5, and the way down goes through 1.19 and 0.94 to the lower limit of 0.8.
    const std::pair<int, double> steps[] = {{60, 1.03},    {1200, 1.3},   {1200, 1.5},
                                            {-1200, 1.19}, {-1200, 0.94}, {-1200, 0.8}};
    for (const auto& [delta, scale] : steps) {
        EXPECT_TRUE(gestures.zoom_build_overlay_gesture(*gesture, 1100, 800, delta));
        EXPECT_EQ(shown()["scale"], Json(scale)) << delta;
    }
}

TEST_F(BuildGesture, BeginsOnlyOnTheOverlayInARunningMatch) {
    // The edges belong to the overlay: 1080 + 260 = 1340 and 754 + 92 = 846 still hit it, one
    // pixel more misses.
    for (const auto& [x, y, begins] :
         {std::tuple(1080, 754, true), {1340, 846, true}, {1079, 754, false}, {1341, 800, false}, {1100, 847, false}}) {
        EXPECT_EQ(gestures.begin_build_overlay_gesture(x, y).has_value(), begins) << x << ", " << y;
        EXPECT_EQ(preferences.is_build_overlay_preview_active(), begins);
        // A gesture that has begun leaves its preview active, which would spoil the check of the
        // next point.
        preferences.clear_build_overlay_preview();
    }
    // From here one condition is broken at a time and mended before the next, so that each refusal
    // has a single cause.
    const auto begins = [&] { return gestures.begin_build_overlay_gesture(1100, 800).has_value(); };
    follow({.process_name = game.process_name, .bounds = game.bounds});
    EXPECT_FALSE(begins()) << "the player looks at something else";
    follow(game);
    state.inner.lock()->map_id = 12;
    EXPECT_FALSE(begins());
    state.inner.lock()->map_id = 11;
    desktop.windows["overlay-build"].visibility = OverlayDesktop::Visibility::hidden;
    EXPECT_FALSE(begins());
    desktop.windows["overlay-build"].visibility = OverlayDesktop::Visibility::visible;
    settings.commit_setting_value("authSession", {}).value();
    EXPECT_FALSE(begins());
}

TEST_F(BuildGesture, LeavesNothingBehindWhenItCantGoOn) {
    auto gesture = gestures.begin_build_overlay_gesture(1100, 800);
    ASSERT_TRUE(gesture);
    gestures.end_build_overlay_gesture(*gesture);
    EXPECT_FALSE(settings.read_setting_value("buildOverlay")) << "nothing was changed";

    gesture = gestures.begin_build_overlay_gesture(1100, 800);
    EXPECT_TRUE(gestures.move_build_overlay_gesture(*gesture, 1200, 800));
    // Another game id means another match. The gesture that began in the old one fails at its next
    // move and drops its preview, and ending it afterwards must not save the offset.
    play(7002);
    EXPECT_FALSE(gestures.move_build_overlay_gesture(*gesture, 1250, 800));
    EXPECT_FALSE(preferences.is_build_overlay_preview_active());
    gestures.end_build_overlay_gesture(*gesture);
    EXPECT_EQ(saved()["offsetX"], Json(0));

    gesture = gestures.begin_build_overlay_gesture(1100, 800);
    game.bounds.x = 1800;
    follow(game);
    EXPECT_FALSE(gestures.zoom_build_overlay_gesture(*gesture, 1100, 800, 120)) << "there is no room for it";
    EXPECT_FALSE(preferences.is_build_overlay_preview_active());
}

}
}
