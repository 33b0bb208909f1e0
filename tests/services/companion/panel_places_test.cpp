#include "services/companion/panel_places.hpp"
#include <gtest/gtest.h>
#include "services/companion/scripted_companion_desktop.hpp"

namespace tarnivel::companion {
namespace {

TEST(PanelPlaces, AreBesideTheFigureOnItsMonitor) {
    constexpr LogicalRect other_monitor{-1920, 0, 1920, 1040}, small_area{0, 0, 960, 800};
    struct Case {
        const char* name;
        decltype(&place_menu_panel) place;
        LogicalRect figure, area;
        LogicalSize wanted;
        LogicalRect expected;
        std::string_view side;
    };
    const LogicalRect left_edge{-1900, 900, 64, 64};
    const Case cases[] = {
        {"text box", place_panel_beside_anchor, left_edge, other_monitor, {288, 76}, {-1826, 899.12, 288, 76}, "right"},
        {"menu", place_menu_panel, left_edge, other_monitor, {252, 280}, {-1826, 684, 252, 280}, ""},
        {"reply", place_reply_panel, left_edge, other_monitor, {280, 70}, {-1908, 820, 280, 70}, "above"},
        {"both sides fit",
         place_panel_beside_anchor,
         {600, 300, 64, 64},
         small_area,
         {288, 200},
         {302, 237.12, 288, 200},
         "left"},
        {"neither side fits",
         place_panel_beside_anchor,
         {100, 300, 64, 64},
         {0, 0, 300, 800},
         {250, 100},
         {12, 287.12, 250, 100},
         "left"},
        {"menu, towards the middle",
         place_menu_panel,
         {200, 100, 64, 64},
         small_area,
         {252, 280},
         {274, 100, 252, 280},
         ""},
        {"menu, more room on the right",
         place_menu_panel,
         {15, 100, 64, 64},
         {0, 0, 352, 800},
         {252, 280},
         {88, 100, 252, 280},
         ""},
        {"reply below", place_reply_panel, {400, 20, 64, 64}, small_area, {280, 100}, {292, 94, 280, 100}, "below"},
        {"larger than the screen",
         place_menu_panel,
         {0, 0, 64, 64},
         {0, 0, 200, 150},
         {252, 280},
         {12, 12, 176, 126},
         ""},
    };
    for (const Case& c : cases) {
        const PanelPlace place = c.place(c.figure, c.area, c.wanted);
        EXPECT_NEAR(place.rect.y, c.expected.y, 1e-9) << c.name;
        EXPECT_EQ((LogicalRect{place.rect.x, c.expected.y, place.rect.width, place.rect.height}), c.expected) << c.name;
        EXPECT_EQ(place.side, c.side) << c.name;
    }
}

}
}
