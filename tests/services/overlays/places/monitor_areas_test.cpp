/*
 * Checks how rectangles are matched to monitors and converted from physical to logical pixels. The
 * monitors at the top differ in scale, so a result that skipped the division by the scale would
 * show. Work areas, overlay sizes, the game's bounds and the reach of remembered places all start
 * from this list.
 */
#include "services/overlays/places/monitor_areas.hpp"
#include <gtest/gtest.h>
#include "services/bridge/game_window.hpp"

namespace tarnivel::overlays {
namespace {

const Monitors monitors{{.bounds = {0, 0, 2560, 1440}, .scale = 2}, {.bounds = {2560, 0, 1920, 1080}, .scale = 1}};

TEST(MonitorAreas, BelongToTheMonitorUnderTheMiddle) {
    // The middle is at x = 2700, on the second monitor; 40 of its 1080 pixels are kept out of the
    // work area.
    EXPECT_EQ(monitor_work_area_at(monitors, {2500, 10, 400, 300}), (LogicalRect{2560, 0, 1920, 1040}));
    // A middle on no monitor falls back to the first: 2560 / 2 by 1440 / 2 - 40.
    EXPECT_EQ(monitor_work_area_at(monitors, {-900, 10, 400, 300}), (LogicalRect{0, 0, 1280, 680}));
    EXPECT_EQ(monitor_work_area_at({}, {0, 0, 400, 300}), (LogicalRect{0, 0, 1920, 1040}));
    EXPECT_EQ(scale_at_rect(monitors, {0, 0, 10, 10}), 2);
    EXPECT_EQ(scale_at_rect(monitors, {2600, 0, 10, 10}), 1);
    EXPECT_EQ(scale_at_rect(monitors, {9000, 0, 10, 10}), 2);
    EXPECT_EQ(scale_at_rect({}, {0, 0, 10, 10}), 1);
}

TEST(MonitorAreas, NoOverlayIsLargerThanAllOfThem) {
    EXPECT_EQ(largest_overlay_size(monitors), (PhysicalSize{4480, 1440}));
    // The size spans the monitors' union: x from -1920 to 1280, y from 0 to 1280.
    EXPECT_EQ(largest_overlay_size({{.bounds = {-1920, 200, 1920, 1080}}, {.bounds = {0, 0, 1280, 720}}}),
              (PhysicalSize{3200, 1280}));
}

TEST(MonitorAreas, KnowWhatTheGameDrawsIn) {
    struct Case {
        const char* name;
        WindowInfo window;
        std::optional<LogicalRect> expected;
    };
    // The least size counts in logical pixels: 799 by 599 becomes 399.5 by 299.5 and rounds to 400
    // by 300, while 797 gives 398.5 and is refused.
    const Case cases[] = {
        {"half as many logical pixels",
         {.process_name = "League of Legends.exe", .bounds = {100, 50, 1280, 720}},
         LogicalRect{50, 25, 640, 360}},
        {"the client isn't the game", {.process_name = "LeagueClientUx.exe", .bounds = {0, 0, 1280, 720}}, {}},
        {"minimised", {.process_name = "League of Legends.exe", .is_minimized = true, .bounds = {0, 0, 1280, 720}}, {}},
        {"too small", {.process_name = "League of Legends.exe", .bounds = {0, 0, 797, 599}}, {}},
        {"just large enough",
         {.process_name = "League of Legends.exe", .bounds = {0, 0, 799, 599}},
         LogicalRect{0, 0, 400, 300}},
    };
    for (const Case& c : cases) {
        bridge::BridgeState state;
        EXPECT_EQ(game_client_bounds(state, monitors), std::nullopt);
        state.area<bridge::TrackedWindow>().lock()->latest = c.window;
        EXPECT_EQ(game_client_bounds(state, monitors), c.expected) << c.name;
    }
}

TEST(MonitorAreas, RememberedPlacesMustStillBeInReach) {
    // The first monitor ends at logical x = 1280, so 60 columns are still in reach here and one
    // fewer is not enough.
    EXPECT_TRUE(monitor_rect_overlapping(monitors, {1220, 620, 300, 300}));
    EXPECT_FALSE(monitor_rect_overlapping(monitors, {1221, 620, 300, 300}));
    EXPECT_FALSE(monitor_rect_overlapping(monitors, {5000, 0, 300, 300}));
}

TEST(MonitorAreas, ChoosesTheLastOfThoseThatShareMost) {
    const LogicalRect target{0, 0, 100, 100}, left{0, 0, 50, 100}, right{50, 0, 50, 100}, away{500, 0, 50, 50};
    const LogicalRect others[] = {left, right, away};
    // Left and right share 5000 square pixels each with the target, and the later one wins.
    EXPECT_EQ(largest_overlap_rect(away, others, target), right);
    EXPECT_EQ(largest_overlap_rect(away, {}, target), away);
}

}
}
