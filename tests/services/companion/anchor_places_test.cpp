/*
 * Checks the arithmetic that places the companion's figure on a monitor, small or large, with
 * tables of rectangles and no windows. Monitor bounds are divided by the scale to give logical
 * units. When the figure changes its form, its bottom right corner stays where it was unless the
 * usable area forces it elsewhere.
 */
#include "services/companion/anchor_places.hpp"
#include <gmock/gmock.h>
#include <cmath>
#include "services/companion/scripted_companion_desktop.hpp"

namespace tarnivel::companion {
namespace {

const Monitors one{{.bounds = {0, 0, 1920, 1080}, .primary = true}};
const Monitors two{{.bounds = {0, 0, 1920, 1080}, .primary = true}, {.bounds = {1920, 0, 1920, 1080}}};
// At scale 2 this is a logical screen of 960 by 540: the small figure at 878 ends at 942, which is
// 18 from the edge, just as 1902 is on a screen 1920 wide.
const Monitors sharp{{.bounds = {0, 0, 1920, 1080}, .scale = 2, .primary = true}};

TEST(AnchorPlaces, AFirstStartStandsInTheFirstMonitorsCorner) {
    EXPECT_EQ(initial_pet_window_bounds(two, {}), (LogicalRect{1838, 958, 64, 64}));
    EXPECT_EQ(default_pet_character_bounds(two), (LogicalRect{1602, 562, 300, 460}));
    EXPECT_EQ(initial_pet_window_bounds(one, LogicalRect{3000, 500, 64, 64}), (LogicalRect{1838, 958, 64, 64}))
        << "the monitor has gone";
    EXPECT_EQ(initial_pet_window_bounds(sharp, {}), (LogicalRect{878, 418, 64, 64}));
    EXPECT_EQ(default_pet_character_bounds(sharp), (LogicalRect{662, 82, 280, 400}));
}

TEST(AnchorPlaces, AnotherFormKeepsTheBottomRightCorner) {
    constexpr double nan = NAN;
    struct Case {
        const char* name;
        const Monitors& monitors;
        LogicalRect from;
        std::optional<LogicalSize> large;
        LogicalRect expected;
    };
    // The second monitor's case ends at 3700, 960, so the small figure starts at 3636, 896. The
    // usable area of the first monitor runs from 8, 8 to 1912, 1032, which is where the clamped
    // cases stop.
    const Case cases[] = {
        {"small, on the second monitor", two, {3400, 500, 300, 460}, {}, {3636, 896, 64, 64}},
        {"large", one, {1800, 950, 64, 64}, {{300, 460}}, {1564, 554, 300, 460}},
        {"large, from the left edge", one, {0, 0, 64, 64}, {{300, 460}}, {8, 8, 300, 460}},
        {"never too small", one, {500, 500, 200, 65}, {{200, 65}}, {440, 205, 260, 360}},
        {"no size at all", one, {500, 500, 64, 64}, {{nan, nan}}, {264, 104, 300, 460}},
        {"larger than the monitor", one, {0, 0, 64, 64}, {{5000, 5000}}, {8, 8, 1904, 1024}},
        {"nowhere", one, {nan, 500, 64, 64}, {}, {1848, 500, 64, 64}},
    };
    for (const Case& c : cases) {
        const LogicalRect area = figure_area(c.monitors, c.from);
        EXPECT_EQ(c.large ? fit_large_figure(c.from, area, *c.large) : fit_small_figure(c.from, area), c.expected)
            << c.name;
    }
}

TEST(AnchorPlaces, TheLargeFigureComesBackWhereItWas) {
    const LogicalRect small{1838, 958, 64, 64}, usual{1602, 562, 300, 460}, own{100, 100, 280, 400};
    // A remembered place counts if it is on a monitor and large enough. One that is 259 wide falls
    // short of the minimum of 260, so the place is worked out from the current rectangle instead.
    EXPECT_EQ(expanded_pet_window_bounds(one, own, small), own);
    EXPECT_EQ(expanded_pet_window_bounds(one, LogicalRect{100, 100, 259, 400}, small), usual);
    EXPECT_EQ(expanded_pet_window_bounds(one, LogicalRect{2500, 100, 280, 400}, own), own);
    EXPECT_EQ(expanded_pet_window_bounds(one, {}, small), usual);
}

TEST(AnchorPlaces, KnowWhatIsNearAnEdge) {
    // The limit lies 24 from the monitor's edge: 1832 + 64 leaves exactly 24, 1831 leaves 25. A
    // rectangle on no monitor is near nothing.
    const std::tuple<const Monitors&, LogicalRect, bool> cases[] = {
        {one, {1832, 500, 64, 64}, true}, {one, {1831, 500, 64, 64}, false}, {sharp, {872, 200, 64, 64}, true},
        {two, {1900, 500, 64, 64}, true}, {one, {500, -10, 64, 64}, true},   {one, {2500, 500, 64, 64}, false},
    };
    for (const auto& [monitors, rect, near] : cases) EXPECT_EQ(is_near_work_area_edge(monitors, rect), near) << rect.x;
}

}
}
