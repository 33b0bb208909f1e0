/*
 * Checks the size and place of the pregame panels: by default, from storage, beside the client and
 * after the user has resized them. The view decides the size, and the font scale enlarges it.
 * Placement then fits the result into the area or reports that there is no usable rectangle.
 */
#include "services/overlays/places/pregame_rects.hpp"
#include <gtest/gtest.h>
#include "services/settings/pregame_scale.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

const LogicalRect area{0, 0, 1920, 1080};

TEST(PregameRects, StandAtTheRightEdge) {
    EXPECT_EQ(default_draft_panel_rect(PregameView::compact, area, 1), (LogicalRect{1584, 359, 320, 276}));
    EXPECT_EQ(default_draft_panel_rect(PregameView::full, area, 1.2), (LogicalRect{1440, 108, 464, 778}));
    // An area 100 high leaves 84 after 8 pixels at the top and at the bottom.
    EXPECT_EQ(default_draft_panel_rect(PregameView::compact, {0, 0, 1920, 100}, 1), (LogicalRect{1584, 8, 320, 84}));
}

TEST(PregameRects, ComeBackWhereTheyWere) {
    // An empty rectangle stands for a refused one, which keeps the comparisons below short.
    const auto stored = [](LogicalRect rect) {
        return stored_draft_panel_rect(PregameView::expanded, rect, area, 1).value_or(LogicalRect{});
    };
    EXPECT_EQ(stored({100.4, 50, 999, 999}), (LogicalRect{100, 50, 320, 400}));
    // The stored size is ignored in favour of the view's 320 by 400, and the place is pulled back
    // to 1920 - 8 - 320 and 1080 - 8 - 400.
    EXPECT_EQ(stored({5000, 5000, 10, 10}), (LogicalRect{1592, 672, 320, 400}));
    // Windows parks minimised windows at -32000, so this is no place to return to.
    EXPECT_EQ(stored({-32000, -32000, 320, 400}), LogicalRect{});
    EXPECT_EQ(stored({NAN, 0, 320, 400}), LogicalRect{});
}

TEST(PregameRects, StandBesideTheClient) {
    struct Case {
        const char* name;
        std::optional<LogicalRect> client;
        PregameView view;
        LogicalRect expected;
        bool rail = false;
    };
    // The usual gap is 12 pixels: 100 + 300 + 12 = 412 on the right, 1500 - 12 - 320 = 1168 on the
    // left. It shrinks when room is short, down to none at 1600 + 320 = 1920. If neither side
    // fits, the compact view becomes a rail at the client's right edge, while the expanded one
    // covers the client.
    const Case cases[] = {
        {"on its right", LogicalRect{100, 50, 300, 600}, PregameView::compact, {412, 62, 320, 276}},
        {"on its left", LogicalRect{1500, 50, 300, 600}, PregameView::compact, {1168, 62, 320, 276}},
        {"there is just enough room", LogicalRect{320, 180, 1280, 720}, PregameView::compact, {1600, 192, 320, 276}},
        {"or on the left", LogicalRect{330, 180, 1500, 720}, PregameView::compact, {10, 192, 320, 276}},
        {"on it", LogicalRect{50, 50, 1800, 900}, PregameView::compact, {1758, 146, 92, 42}, true},
        {"over it", LogicalRect{50, 50, 1800, 900}, PregameView::expanded, {1530, 62, 320, 400}},
        {"where it is", {}, PregameView::expanded, {700, 300, 320, 400}},
        {"folded where it is", {}, PregameView::rail, {700, 300, 92, 42}, true},
    };
    for (const Case& c : cases) {
        // The current rectangle gives only its position when there is no client; its size of 1 by
        // 1 is never used.
        const auto found = anchored_draft_panel_rect(c.client, c.view, area, {700, 300, 1, 1}, 1);
        EXPECT_EQ(found.rect, c.expected) << c.name;
        EXPECT_EQ(found.is_rail, c.rail) << c.name;
    }
}

TEST(PregameRects, AreAsTallAsTheirText) {
    const LogicalRect rect{700, 300, 320, 276};
    EXPECT_EQ(as_tall_as_text(rect, {}, 1), rect);
    // Heights are rounded up and held between 80 and 480 at this scale.
    for (const auto& [text, height] : {std::pair(96.2, 97.0), {20.0, 80.0}, {900.0, 480.0}})
        EXPECT_EQ(as_tall_as_text(rect, text, 1.2).height, height) << text;
}

TEST(PregameRects, KeepWhatTheUserMadeOfThem) {
    EXPECT_EQ(fit_rift_pregame_rect({10, 10, 100, 60}, area), std::nullopt);
    EXPECT_EQ(fit_rift_pregame_rect({0, 0, 5000, 3000}, area), (LogicalRect{8, 8, 1904, 1064}));
    EXPECT_EQ(fit_mayhem_pregame_rect({50, 50, 100, 100}, area), (LogicalRect{50, 50, 220, 320}));
    // The area wins over the least size of 220 by 320: 200 - 16 = 184 and 300 - 16 = 284.
    EXPECT_EQ(fit_mayhem_pregame_rect({50, 50, 100, 100}, {0, 0, 200, 300}), (LogicalRect{8, 8, 184, 284}));
    const Monitors monitors{{.bounds = {0, 0, 1920, 1080}}};
    EXPECT_EQ(default_mayhem_pregame_rect(monitors, {1471, 177, 430, 620}), (LogicalRect{1471, 227, 430, 540}));
}

TEST(PregameRects, GrowWithTheirText) {
    // A general font size counts only when there are surface visuals; an empty bp-window entry
    // then falls back to it. The window's own size is capped at 1.2.
    EXPECT_EQ(settings::pregame_font_scale(parsed(R"({"fontSize":2.0})")), 1);
    EXPECT_EQ(settings::pregame_font_scale(parsed(R"({"fontSize":1.1,"overlaySurfaceVisuals":{"bp-window":{}}})")),
              1.1);
    EXPECT_EQ(settings::pregame_font_scale(parsed(R"({"overlaySurfaceVisuals":{"bp-window":{"fontSize":2.0}}})")), 1.2);
}

}
}
