/*
 * Checks where the build overlay lands, first with plain rectangles and then with inputs gathered
 * from the bridge state, the game's configuration file and the monitors. The pure function gets
 * the game, the monitor, the HUD scale and the preferences, and returns nothing when the overlay
 * can't be placed. The last test covers the geometry that is passed on to the overlay in its own
 * logical pixels.
 */
#include "services/overlays/places/build_layout.hpp"
#include <gtest/gtest.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/overlays/content/build_preferences.hpp"
#include "services/overlays/places/skill_hud.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

constexpr Bounds full_hd{0, 0, 1920, 1080};

TEST(BuildLayout, StandsAboveTheGamesOwnPanels) {
    struct Case {
        const char* name;
        Bounds game;
        Monitor monitor;
        double hud;
        const char* preferences;
        std::optional<Bounds> expected;
        bool clamped = false;
    };
    // At HUD scale 1 the overlay's middle is at 960 + 250 = 1210 and its bottom at 846; at scale 0
    // they are 1125 and 921. A preferred scale of 3 is cut to 1.5, which gives 390 by 138 around
    // the same middle and bottom. In the other half, the middle would be at 2170, so x is held at
    // 1920 - 260 - 8 = 1652. Without room, just 220 pixels of the game are on the monitor, fewer
    // than the overlay's 260.
    const Case cases[] = {
        {"as usual", full_hd, {.bounds = full_hd}, 1, "{}", Bounds{1080, 754, 260, 92}},
        {"small panels", full_hd, {.bounds = full_hd}, 0, "{}", Bounds{995, 829, 260, 92}},
        {"too far down",
         full_hd,
         {.bounds = full_hd},
         1,
         R"({"offsetX":10,"offsetY":500})",
         Bounds{1090, 794, 260, 92},
         true},
        {"too large", full_hd, {.bounds = full_hd}, 1, R"({"scale":3})", Bounds{1015, 708, 390, 138}},
        {"half of the window to be seen",
         {-960, 0, 1920, 1080},
         {.bounds = full_hd},
         1,
         "{}",
         Bounds{120, 754, 260, 92}},
        {"the other half", {960, 0, 1920, 1080}, {.bounds = full_hd}, 1, "{}", Bounds{1652, 754, 260, 92}, true},
        {"wide", {0, 0, 3440, 1000}, {.bounds = {0, 0, 3440, 1440}}, 1, "{}", Bounds{1821, 690, 260, 92}},
        {"too wide", {0, 0, 4000, 900}, {.bounds = {0, 0, 4000, 1440}}, 1, "{}", {}},
        {"too small", {0, 0, 639, 480}, {.bounds = full_hd}, 1, "{}", {}},
        {"elsewhere", {1920, 0, 1920, 1080}, {.bounds = full_hd}, 1, "{}", {}},
        {"without room", {1700, 0, 1920, 1080}, {.bounds = full_hd}, 1, "{}", {}},
    };
    for (const Case& c : cases) {
        const auto found = place_build_overlay(c.game, c.monitor, {"game_cfg", c.hud}, parsed(c.preferences));
        ASSERT_EQ(found.has_value(), c.expected.has_value()) << c.name;
        // A refused placement has no rectangle to compare, and reading one would be undefined.
        if (!found) continue;
        EXPECT_EQ(found->physical, *c.expected) << c.name;
        EXPECT_EQ(found->clamped, c.clamped) << c.name;
    }
    const auto pushed =
        place_build_overlay(full_hd, {.bounds = full_hd}, {"game_cfg", 1}, parsed(R"({"offsetY":500})"));
    // Of the 500 wished for, 40 take effect: y goes from 754 to 794.
    EXPECT_EQ(pushed->effectiveOffsetY, 40);
}

TEST(BuildLayout, FollowsTheGamesSettingsAndTheMonitorsScale) {
    const test::TemporaryFolder game;
    game.write("Config/game.cfg", "[HUD]\nGlobalScale=0.5\n");
    ManualClock clock;
    bridge::BridgeState state(clock);
    settings::Settings settings(game.path() / "settings.json", settings::SettingsDocument());
    const BuildPreferences preferences(settings, clock, state.scoreboard_key_notify, [](auto&&...) {});
    // The configuration is found through the lockfile's folder, so the lockfile itself needn't
    // exist.
    state.inner.lock()->lcu_connection = bridge::LcuConnection{.lockfilePath = game.path() / "lockfile"};
    const Monitors monitors{{.bounds = {-1920, 0, 1920, 1080}}, {.bounds = {0, 0, 2560, 1440}, .scale = 1.5}};
    EXPECT_FALSE(compute_build_overlay_placement(state, preferences, monitors)) << "no window";

    auto& tracked = state.area<bridge::TrackedWindow>();
    tracked.lock()->latest = WindowInfo{.process_name = "League of Legends.exe", .bounds = {0, 0, 2560, 1440}};
    const auto found = compute_build_overlay_placement(state, preferences, monitors);
    ASSERT_TRUE(found);
    // The HUD scale 0.5 lies halfway between 165 and 250 pixels from the middle, 207.5, and 1440 /
    // 1080 makes that about 277. The size is 260 by 92 times the monitor's 1.5.
    EXPECT_EQ(found->physical, (Bounds{1362, 1038, 390, 138}));
    EXPECT_EQ(found->logical.width, 260);
    EXPECT_EQ(found->logical.height, 92);
    EXPECT_EQ(found->hudScaleSource, "game_cfg");

    tracked.lock()->latest->is_minimized = true;
    EXPECT_FALSE(compute_build_overlay_placement(state, preferences, monitors));
}

TEST(SkillHud, IsToldInTheOverlaysOwnPixels) {
    const Json found = own_skill_hud_geometry({0, 0, 1920, 1080}, {100, 50, 1920, 1080}, 1.5, 0);
    // The game's origin is told relative to the overlay's, (0 - 100, 0 - 50), and then divided by
    // the scale.
    EXPECT_EQ(found["clientRect"], Json::array({-100 / 1.5, -50 / 1.5, 1280.0, 720.0}));
    EXPECT_EQ(found["viewport"], Json::array({1280.0, 720.0}));
    EXPECT_DOUBLE_EQ(found["referenceScale"].as_f64().value(), 0.44);

    // Too narrow a game, an empty overlay, a monitor scale of 5 and a HUD scale above 1 each give
    // an empty value instead of geometry.
    EXPECT_EQ(own_skill_hud_geometry({0, 0, 300, 1080}, full_hd, 1, 1), Json());
    EXPECT_EQ(own_skill_hud_geometry(full_hd, {0, 0, 0, 1080}, 1, 1), Json());
    EXPECT_EQ(own_skill_hud_geometry(full_hd, full_hd, 5, 1), Json());
    EXPECT_EQ(own_skill_hud_geometry(full_hd, full_hd, 1, 1.2), Json());
}

}
}
