/*
 * Checks the rectangles that overlay windows get by default, beside the client, inside the game
 * and after the user has changed them. Most of the places come from the primary monitor's work
 * area or from the window tracked in the bridge state. Two kinds of check on the user's rectangles
 * differ: clamping corrects what it can, while the stricter functions return nothing, or false,
 * for sizes they won't accept. The fixed numbers below are logical pixels, and the work area of a
 * 1920 by 1080 monitor is 1040 high.
 */
#include "services/overlays/places/panel_rects.hpp"
#include <gtest/gtest.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {

// Makes failures print a readable rectangle. GoogleTest finds it through the argument's type, so
// it must stand outside the unnamed namespace.
static void PrintTo(const LogicalRect& rect, std::ostream* out) {
    *out << rect.x << "," << rect.y << " " << rect.width << "x" << rect.height;
}

namespace {

const Monitors full_hd{{.bounds = {0, 0, 1920, 1080}, .primary = true}};

WindowInfo game_at(const Bounds& bounds) {
    return {.process_name = "League of Legends.exe", .kind = "game", .bounds = bounds};
}

settings::Settings settings_of(std::string_view document) {
    return {"/nowhere/settings.json", settings::SettingsDocument(parsed(document))};
}

TEST(PanelRects, HaveADefaultForEachWindow) {
    const Monitors second_is_primary{{.bounds = {1920, 0, 2560, 1440}, .primary = true}, full_hd.front()};
    const Monitors small{{.bounds = {0, 0, 800, 600}, .primary = true}};
    struct Case {
        const char* label;
        LogicalRect expected, on_second;
    };
    // Sizes may follow the monitor between limits. The main overlay takes 21 percent of the width,
    // which is 538 of 2560, but on 1920 that would be 403 and the least width of 430 holds. The
    // postgame window keeps 24 pixels from the right and the bottom: 1920 - 24 - 560 = 1336 and
    // 1040 - 24 - 560 = 456.
    const Case cases[] = {
        {"overlay-main", {1471, 177, 430, 620}, {3916, 190, 538, 756}},
        {"overlay-lane", {28, 34, 320, 300}, {1948, 34, 320, 300}},
        {"overlay-build", {830, 720, 260, 92}, {3070, 1080, 260, 92}},
        {"overlay-mayhem", {1282, 60, 614, 572}, {3696, 60, 760, 720}},
        {"overlay-mayhem-draft", {1356, 60, 540, 333}, {3776, 60, 680, 360}},
        {"overlay-economy", {28, 28, 360, 306}, {1948, 28, 360, 306}},
        {"overlay-minimap", {1688, 808, 220, 220}, {4248, 1168, 220, 220}},
        {"overlay-postgame", {1336, 456, 560, 560}, {3896, 816, 560, 560}},
        {"overlay-lane-confirm", {800, 430, 320, 180}, {3040, 610, 320, 180}},
        {"unknown", {200, 200, 480, 320}, {200, 200, 480, 320}},
    };
    const auto rect = [](const Monitors& monitors, const char* label) {
        return default_overlay_panel_rect(primary_monitor_workspace_rect(monitors), label);
    };
    for (const Case& c : cases) {
        EXPECT_EQ(rect(full_hd, c.label), c.expected) << c.label;
        // Without any monitor the result equals that for 1920 by 1080.
        EXPECT_EQ(rect({}, c.label), c.expected) << c.label << " on an unknown monitor";
        EXPECT_EQ(rect(second_is_primary, c.label), c.on_second) << c.label;
        EXPECT_GE(rect(small, c.label).x, 0) << c.label;
    }
}

TEST(PanelRects, WhoPlaysWhereNeverHidesThePlayersTeam) {
    const struct {
        const char* name;
        Bounds client, monitor;
        LogicalRect expected;
    } cases[] = {
        {"beside it", {320, 180, 1280, 720}, {0, 0, 1920, 1080}, {0, 34, 320, 300}},
        {"far from it", {640, 360, 1280, 720}, {0, 0, 2560, 1440}, {28, 34, 320, 300}},
        {"on the other side", {0, 0, 1280, 720}, {0, 0, 1920, 1080}, {1280, 420, 320, 300}},
        {"above it", {171, 76, 1024, 576}, {0, 0, 1366, 768}, {867, 36, 320, 40}},
        {"no room at all", {43, 4, 1280, 720}, {0, 0, 1366, 768}, {995, 676, 320, 40}},
    };
    for (const auto& c : cases) {
        bridge::BridgeState state;
        state.area<bridge::TrackedWindow>().lock()->latest =
            WindowInfo{.process_name = "LeagueClientUx.exe", .kind = "client", .bounds = c.client};
        const Monitors monitors{{.bounds = c.monitor, .primary = true}};
        const LogicalRect rect = first_overlay_panel_rect(state, monitors, "overlay-lane");
        EXPECT_EQ(rect, c.expected) << c.name;
        // Unfolding must stay within the work area, and folding again must lead back to the same
        // rectangle, or the panel would wander with each click.
        const LogicalRect area = primary_monitor_workspace_rect(monitors), open = fold_lane_panel(rect, area, false);
        EXPECT_GE(open.y, area.y) << c.name;
        EXPECT_LE(open.y + open.height, area.y + area.height) << c.name;
        const LogicalRect again = rect.height == 40 ? fold_lane_panel(open, area, true) : open;
        EXPECT_EQ(again, rect) << c.name;
    }
}

TEST(PanelRects, FollowTheGameInAMatch) {
    bridge::BridgeState state;
    state.inner.lock()->map_id = 11;
    // Reads the state afresh at each call, so the changes to the window and the phase below take
    // effect step by step.
    const auto rect = [&](bool is_mayhem) { return main_overlay_ingame_panel_rect(state, full_hd, is_mayhem); };
    EXPECT_EQ(rect(false), (LogicalRect{1537, 263, 360, 380})) << "without a game, on the monitor";
    EXPECT_EQ(rect(true), (LogicalRect{1517, 187, 380, 440}));

    state.area<bridge::TrackedWindow>().lock()->latest = game_at({100, 50, 1280, 720});
    EXPECT_EQ(rect(false), (LogicalRect{1002, 59, 360, 380})) << "not begun: above the game's controls";
    // The phase alone switches the main overlay from a panel to the game's full bounds; the mayhem
    // panel stays a panel 18 pixels from the game's right edge.
    state.inner.lock()->raw_gameflow_phase = "InProgress";
    EXPECT_EQ(rect(false), (LogicalRect{100, 50, 1280, 720})) << "the whole game";
    EXPECT_EQ(rect(true), (LogicalRect{982, 200, 380, 440}));
}

TEST(PanelRects, KeepTheMainOverlayWithinWhatThePhaseAllows) {
    Monitors narrow = full_hd;
    narrow.front().bounds.width = 400;
    const struct {
        const char* phase;
        bool is_mayhem;
        LogicalRect wanted, expected;
        // Numbers that aren't finite fall back to the default rectangle, here x = 1471 and a
        // height of 620. Others are clamped: y = 5000 becomes 1040 - 8 - 720 = 312. On the monitor
        // 400 wide, the least width of 430 wins over the space there is.
        Monitors monitors = full_hd;
    } cases[] = {{"", false, {NAN, 5000, 9, 5000}, {1471, 312, 430, 720}},
                 {"ChampSelect", true, {100.4, 0, 600, INFINITY}, {100, 8, 520, 620}},
                 {"InProgress", false, {0, 0, 5000, 5000}, {8, 8, 720, 749}},
                 {"Reconnect", true, {100, 100, 5000, 5000}, {100, 100, 460, 520}},
                 {"", false, {50, 0, 500, 700}, {8, 8, 430, 700}, narrow}};
    for (const auto& c : cases)
        EXPECT_EQ(clamp_overlay_main_bounds(c.monitors, game_phase_named(c.phase), c.is_mayhem, c.wanted), c.expected)
            << c.phase;
}

TEST(PanelRects, KeepWhatTheUserMadeOfTheMainOverlay) {
    const auto settings = settings_of(R"({"activeVisualConfig": {"overlaySurfaceVisuals":
        {"mayhem-build": {"scale": 1.2}, "economy-panel": {"scale": 1.5}}}})");
    const auto ingame = [&](const LogicalRect& rect, bool is_mayhem) {
        return clamp_main_overlay_ingame(settings, full_hd, rect, is_mayhem);
    };
    // x is held 8 pixels from the right edge: 1920 - 8 - 300 = 1612.
    EXPECT_EQ(ingame({1900, -50, 300, 200}, false), (LogicalRect{1612, 8, 300, 200}));
    EXPECT_EQ(ingame({10.4, 20.6, 2000, 200.2}, false), (LogicalRect{10, 21, 720, 200}));
    EXPECT_EQ(ingame({0, 0, 259, 200}, false), std::nullopt);
    EXPECT_EQ(ingame({0, 0, 300, 230}, true), std::nullopt) << "the least size grows with the scale";
    // Here NaN is refused, whereas clamp_overlay_main_bounds replaces it with the default.
    EXPECT_EQ(ingame({NAN, 0, 300, 200}, false), std::nullopt);

    // A width of 400 is raised to 430, but 300 and 521 are too far off and give nothing.
    EXPECT_EQ(clamp_main_overlay_champselect(full_hd, {0, 0, 400, 500}), (LogicalRect{8, 8, 430, 620}));
    EXPECT_EQ(clamp_main_overlay_champselect(full_hd, {0, 0, 300, 700}), std::nullopt);
    EXPECT_EQ(clamp_main_overlay_champselect(full_hd, {0, 0, 521, 700}), std::nullopt);

    struct Case {
        const char* label;
        double width, height;
        bool acceptable;
    };
    // Fixed sizes allow a pixel of difference, so 321 by 401 passes for 320 by 400. The economy
    // panel is measured at its scale of 1.5: 360 * 1.5 = 540 and 306 * 1.5 = 459. The postgame
    // window is refused even at its default size.
    const Case cases[] = {
        {"overlay-draft-bp", 321, 401, true},  {"overlay-draft-bp", 322, 400, false},
        {"overlay-lane", 320, 300, true},      {"overlay-lane", 400, 300, false},
        {"overlay-minimap", 420, 160, true},   {"overlay-minimap", 421, 160, false},
        {"overlay-economy", 540, 459, true},   {"overlay-economy", 360, 306, false},  // at one and a half
        {"overlay-postgame", 560, 560, false}, {"overlay-lane", NAN, 300, false},
    };
    for (const Case& c : cases)
        EXPECT_EQ(economy_rect_acceptable(settings, full_hd, c.label, {0, 0, c.width, c.height}), c.acceptable)
            << c.label << " " << c.width;
}

TEST(PanelRects, PutTheDraftsPanelsInARowOrUnderThePointer) {
    EXPECT_EQ(draft_panel_rect_in_row({0, 0, 1920, 1040}, 2), (LogicalRect{1000, 624, 320, 400}));
    // The area's right end limits x to 10 + 1200 - 16 - 320 = 874, and an area lower than the
    // panel puts it at the top.
    EXPECT_EQ(draft_panel_rect_in_row({10, 20, 1200, 300}, 2), (LogicalRect{874, 20, 320, 400}));
    const Monitors scaled{{.bounds = {0, 0, 3840, 2160}, .scale = 2, .primary = true}};
    // The point is halved by the scale to (500, 300), and the panel starts 32 pixels left of it
    // and 16 above.
    EXPECT_EQ(draft_panel_rect_at_point(scaled, 1000, 600), (LogicalRect{468, 284, 320, 400}));
    EXPECT_EQ(draft_panel_rect_at_point(scaled, 3839, 2159), (LogicalRect{1600, 640, 320, 400}));
}

TEST(PanelRects, GoldInItemsOpensInTheGameAlsoWhereThatIsAWindow) {
    const Monitors two{{.bounds = {0, 0, 1920, 1080}, .primary = true}, {.bounds = {1920, 0, 1920, 1080}}};
    bridge::BridgeState state;
    EXPECT_EQ(first_overlay_panel_rect(state, two, "overlay-economy"), (LogicalRect{28, 28, 360, 306}));
    state.area<bridge::TrackedWindow>().lock()->latest =
        WindowInfo{.process_name = "League of Legends.exe", .bounds = {2100, 80, 1600, 900}};
    // The margin of 28 now counts from the game's corner at (2100, 80), on the second monitor.
    EXPECT_EQ(first_overlay_panel_rect(state, two, "overlay-economy"), (LogicalRect{2128, 108, 360, 306}));
}

TEST(PanelRects, TheReviewsCardLeavesTheCompanionFree) {
    constexpr LogicalRect usual{1336, 456, 560, 560}, companion{1838, 958, 64, 64};
    EXPECT_EQ(review_card_rect(usual, {}, {}), usual);
    // The bottom stays at 456 + 560 = 1016, so a lower card starts at 616.
    EXPECT_EQ(review_card_rect(usual, 400, {}), (LogicalRect{1336, 616, 560, 400}));
    // The card moves left until 12 pixels separate it from the companion: 1838 - 12 - 560 = 1266.
    // In the next case the companion ends at 564, above the card, which therefore stays.
    EXPECT_EQ(review_card_rect(usual, 400, companion), (LogicalRect{1266, 616, 560, 400}));
    EXPECT_EQ(review_card_rect(usual, 400, LogicalRect{1838, 500, 64, 64}), (LogicalRect{1336, 616, 560, 400}));
}

}
}
