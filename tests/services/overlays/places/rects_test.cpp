#include "services/overlays/places/rects.hpp"
#include <gtest/gtest.h>
#include <cmath>

namespace tarnivel::overlays {
namespace {

TEST(Rects, MeetOnlyWhereTheyOverlap) {
    const LogicalRect a{0, 0, 10, 10};
    EXPECT_EQ(intersect_rects(a, {5, -5, 10, 10}), (LogicalRect{5, 0, 5, 5}));
    EXPECT_EQ(intersect_rects(a, {10, 0, 5, 5}), std::nullopt);
    EXPECT_EQ(intersect_rects(a, {2, 2, 3, 3}), (LogicalRect{2, 2, 3, 3}));
    EXPECT_EQ(intersect_rects(a, {NAN, 2, 3, 3}), (LogicalRect{0, 2, 10, 3}));
}

}
}
