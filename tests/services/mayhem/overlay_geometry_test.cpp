/*
 * Checks where the overlay goes: over the lower ends of the cards, in bounds worked out from their
 * rectangles, and in the units of the monitor that shows the game. Cards that can't be placed must
 * lead to no bounds instead of wrong ones.
 */
#include "services/mayhem/overlay_geometry.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

Json rect(int x, int y, int width, int height) {
    return Json::object({{"x", x}, {"y", y}, {"width", width}, {"height", height}});
}
Json card(int x, int y, int width, int height) { return Json::object({{"absoluteRect", rect(x, y, width, height)}}); }
std::string text(const std::optional<Json>& at) {
    if (!at) return "none";
    const auto part = [&](const char* key) { return (*at)[key].as_f64().value(); };
    return fmt::format("{} {} {} {}", part("x"), part("y"), part("width"), part("height"));
}

TEST(OverlayGeometry, CoversTheLowerEndsOfTheCards) {
    // The lone card ends at 600. The overlay reaches 32 below that, to 632, is 216 high and so
    // starts at 416, with 12 to spare on either side. A rating at 425 moves the top to 413, 12
    // above it; those at 419 and 592 change nothing. At scale 1.5 these lengths grow too: 18, 48
    // and 324.
    const Json screen = rect(0, 0, 1920, 1080), one = card(100, 200, 300, 400);
    const auto with_rating = [&](int y) {
        return Json::array({Json::object({{"absoluteRect", one["absoluteRect"]}, {"ratingRect", rect(0, y, 1, 1)}})});
    };
    const std::tuple<Json, Json, double, const char*> cases[] = {
        {screen, Json::array({one}), 1, "88 416 324 216"},
        {screen, with_rating(425), 1, "88 413 324 219"},
        {screen, with_rating(419), 1, "88 416 324 216"},
        {screen, with_rating(592), 1, "88 416 324 216"},
        {screen, Json::array({card(500, 300, 260, 420), card(800, 300, 260, 420), card(1100, 300, 260, 420)}), 1,
         "488 536 884 216"},
        {rect(0, 0, 2880, 1620), Json::array({card(150, 300, 450, 600)}), 1.5, "132 624 486 324"},
        {screen, Json::array({card(3000, 200, 300, 400)}), 1, "none"},
        {screen, Json::array(), 1, "none"},
    };
    for (const auto& [region, cards, scale, expected] : cases)
        EXPECT_EQ(text(overlay_bounds_over_cards(region, cards, scale)), expected);
}

TEST(OverlayGeometry, CountsInTheScaleOfTheMonitorThatShowsTheGame) {
    const std::vector<Monitor> monitors{{.bounds = {0, 0, 1920, 1080}, .scale = 1, .primary = true},
                                        {.bounds = {1920, 0, 2400, 1350}, .scale = 1.25}};
    OfferSlots slots{{.index = 0, .label = "A"}};
    slots[0].raw =
        Json::object({{"captureBounds", rect(1920, 0, 2400, 1350)}, {"absoluteRect", rect(2420, 200, 300, 400)}});
    const Json geometry = build_overlay_geometry(slots, monitors);
    // Divided by the scale 1.25 of the second monitor: 1920 becomes 1536 and 2400 becomes 1920.
    // The card goes the same way, 2420 to 1936.
    EXPECT_EQ(text(geometry["viewportBounds"]), "1536 0 1920 1080");
    EXPECT_EQ(text(geometry["cards"][0]["absoluteRect"]), "1936 160 240 320");
    // The card names no source, so it counts as read at its fixed place.
    EXPECT_EQ(geometry["cards"][0]["slotSource"], fixed_region_source);

    // Bounds that are no rectangle leave the overlay without a place, but the card itself stays in
    // the list.
    slots[0].raw.set("captureBounds", 5);
    const Json unplaced = build_overlay_geometry(slots, monitors);
    EXPECT_TRUE(unplaced["overlayBounds"].is_null() && unplaced["overlayPhysicalBounds"].is_null());
    EXPECT_EQ(unplaced["cards"].size(), 1u);
}

}
}
