/*
 * Checks how a rectangle is carried between viewports of different sizes and how two rectangles
 * intersect.
 */
#include "services/overlays/places/rects.hpp"
#include <gtest/gtest.h>
#include <cmath>

namespace tarnivel::overlays {
namespace {

TEST(Rects, KeepTheirPlaceInAViewportOfAnotherSize) {
    const LogicalRect window{100, 50, 1280, 720}, whole_screen{0, 0, 1920, 1080};
    struct Case {
        const char* name;
        LogicalRect before, after;
    };
    // Sizes stay, while distances to the nearer edge or the middle grow by 1920 / 1280 = 1.5: 10
    // from the left becomes 15, and 200 from the right becomes 300.
    const Case cases[] = {{"right edge", {1180, 50, 200, 100}, {1720, 0, 200, 100}},
                          {"left, a little down", {110, 122, 200, 100}, {15, 108, 200, 100}},
                          {"beside the minimap", {980, 670, 200, 100}, {1420, 980, 200, 100}},
                          {"middle", {640, 360, 200, 100}, {860, 490, 200, 100}}};
    for (const Case& c : cases) {
        EXPECT_EQ(carried_over(c.before, window, whole_screen), c.after) << c.name;
        // The way back must be exact, or windows would drift with each change.
        EXPECT_EQ(carried_over(c.after, whole_screen, window), c.before) << c.name;
    }
}

TEST(Rects, MeetOnlyWhereTheyOverlap) {
    const LogicalRect a{0, 0, 10, 10};
    EXPECT_EQ(intersect_rects(a, {5, -5, 10, 10}), (LogicalRect{5, 0, 5, 5}));
    EXPECT_EQ(intersect_rects(a, {10, 0, 5, 5}), std::nullopt);
    EXPECT_EQ(intersect_rects(a, {2, 2, 3, 3}), (LogicalRect{2, 2, 3, 3}));
    // With NaN as x, that axis keeps the first rectangle's extent.
    EXPECT_EQ(intersect_rects(a, {NAN, 2, 3, 3}), (LogicalRect{0, 2, 10, 3}));
}

}
}
