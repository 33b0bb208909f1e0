/*
 * Checks that a dragged main overlay is rounded, kept within its size limits and held inside the
 * monitor area.
 */
#include "services/overlays/pointer/main_overlay_drag.hpp"
#include <gmock/gmock.h>

namespace tarnivel::overlays {
namespace {

TEST(MainOverlayDrag, StaysOnTheGamesMonitor) {
    const LogicalRect area{1920, 0, 1280, 984};
    const SizeBounds sizes{.min_width = 260, .min_height = 180, .width = 500, .height = 600};
    // A margin of 8 stays free at each side: 1920 + 8 = 1928 on the left, 1920 + 1280 - 300 - 8 =
    // 2892 on the right.
    const struct {
        LogicalRect wanted, expected;
    } cases[] = {
        {{2000.4, 100, 300, 200}, {2000, 100, 300, 200}},
        {{500, -90, 300, 200}, {1928, 8, 300, 200}},
        {{5000, 5000, 300, 200}, {2892, 776, 300, 200}},
        {{2000, 100, 100, 900}, {2000, 100, 260, 600}},
    };
    for (const auto& [wanted, expected] : cases) EXPECT_EQ(dragged_main_overlay_rect(wanted, area, sizes), expected);
    const LogicalRect folded{3190, 100, 120, 52};
    EXPECT_EQ(dragged_main_overlay_rect(folded, area, {}), (LogicalRect{3072, 100, 120, 52}));
}

}
}
