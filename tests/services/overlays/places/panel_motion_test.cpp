/*
 * Checks the arithmetic that keeps panels in view while they are moved, zoomed or opened, and the
 * slot that hands on drag positions. The viewport tests scale a panel's size before clamping its
 * origin, so a larger scale leaves less room.
 */
#include "services/overlays/places/panel_motion.hpp"
#include <gtest/gtest.h>

namespace tarnivel::overlays {
namespace {

constexpr LogicalSize viewport{1000, 800};

TEST(PanelMotion, KeepsPanelsInTheViewport) {
    // The width is 300 * 1.5 = 450, so x can be at most 1000 - 450 = 550.
    EXPECT_EQ(clamp_panel_origin({900, -20}, {300, 200}, 1.5, viewport), (LogicalPosition{550, 0}));
    EXPECT_EQ(clamp_panel_origin({900, 20}, {3000, 200}, 1, viewport), (LogicalPosition{0, 20}));
    EXPECT_EQ(clamp_header_panel_origin({10, 790}, 300, 1, viewport), (LogicalPosition{10, 768}));
}

TEST(PanelMotion, ZoomsAboutThePointer) {
    EXPECT_EQ(zoom_header_panel_origin({100, 50}, {100, 50}, 300, 1, 1.06, viewport), (LogicalPosition{100, 50}));
    // The pointer is 100 by 20 from the origin; at 1.5 times that it is 150 by 30, and the origin
    // moves to (50, 50).
    EXPECT_EQ(zoom_header_panel_origin({100, 60}, {200, 80}, 300, 1, 1.5, viewport), (LogicalPosition{50, 50}));
    EXPECT_EQ(zoom_header_panel_origin({650, 760}, {650, 760}, 300, 1, 1.5, viewport), (LogicalPosition{550, 752}));
}

TEST(PanelMotion, OpensTheBuildPanelBesideItsPill) {
    struct Case {
        const char* name;
        double content, scale;
        LogicalPosition anchor;
        LogicalSize area;
        LogicalPosition expected;
    };
    // The right end stays at 900 + 92 = 992, so a panel 380 wide starts at 612.
    const Case cases[] = {
        {"grows to the left", 92, 1, {900, 100}, {1920, 1080}, {612, 100}},
        {"stays 8 pixels inside", 92, 1, {100, 1000}, {1920, 1080}, {8, 632}},
        {"is no wider than the area", 92, 1.5, {150, 0}, {200, 2000}, {8, 8}},
        {"nowhere to go", 92, 1, {500, 500}, {1, 1}, {0, 0}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(clamp_workspace_panel_position(c.content, c.scale, c.anchor, c.area), c.expected) << c.name;
}

TEST(PanelMotion, HandsOverOnlyTheNewestPointer) {
    WorkspaceDragPointer pointer;
    EXPECT_EQ(pointer.next_workspace_drag_sequence(), 1u);
    EXPECT_EQ(pointer.next_workspace_drag_sequence(), 2u);
    pointer.publish_workspace_drag_pointer({2, 10, 10});
    // A second position under the same sequence number replaces the first, and take then empties
    // the slot.
    pointer.publish_workspace_drag_pointer({2, 11, 12});
    EXPECT_EQ(pointer.take(), (WorkspaceDragPointer::Position{2, 11, 12}));
    EXPECT_EQ(pointer.take(), std::nullopt);
}

}
}
