/*
 * Covers when the mayhem overlay shows, where it lies in the game and how its build panel keeps
 * its place. The visibility and the rectangle come from the same JSON data, which offer builds
 * with a variable runtime part. MayhemMainLayout remembers earlier placements, so the calls in the
 * last test depend on their order.
 */
#include "services/overlays/places/mayhem_surfaces.hpp"
#include <gtest/gtest.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/overlays/orchestrator/mayhem_windows.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

const Monitors monitors{{.bounds = {0, 0, 1920, 1080}}};

Json offer(std::string_view runtime) {
    // Doubled braces are literal ones to fmt; the single pair takes the runtime object.
    return parsed(
        fmt::format(R"({{"presentation":"overlay_mayhem_augments","currentAugments":[1],"runtime":{}}})", runtime));
}

TEST(MayhemSurfaces, LieOverTheOffer) {
    EXPECT_TRUE(mayhem_overlay_should_show(offer("{}")));
    EXPECT_FALSE(mayhem_overlay_should_show(offer(R"({"panelVisible":false})")));
    EXPECT_FALSE(mayhem_overlay_should_show(offer(R"({"panelStatus":"hidden"})")));
    EXPECT_FALSE(mayhem_overlay_should_show(parsed(R"({"presentation":"overlay_mayhem_augments"})")));

    const auto place = [](std::string_view bounds) {
        bridge::BridgeState state;
        state.inner.lock()->mayhem_overlay_data = offer(fmt::format(R"({{"debug":{{"overlayBounds":{}}}}})", bounds));
        return mayhem_overlay_ingame_rect(state, monitors);
    };
    // The position is rounded, and 150 by 80 is raised to the least size of 200 by 120.
    EXPECT_EQ(place(R"({"x":10.4,"y":20,"width":150,"height":80})"), (LogicalRect{10, 20, 200, 120}));
    EXPECT_EQ(place(R"({"x":5000,"y":20,"width":500,"height":500})"), std::nullopt);
    EXPECT_EQ(place(R"({"x":10,"y":20,"width":500})"), std::nullopt);
}

TEST(MayhemSurfaces, StayReadyOnceTheyWereShown) {
    using enum GameWindowState;
    EXPECT_FALSE(mayhem_augment_latch(false, true, usable, false));
    EXPECT_TRUE(mayhem_augment_latch(false, true, usable, true));
    // Once latched, it outlasts a game window that is unavailable, but not one that is minimised.
    EXPECT_TRUE(mayhem_augment_latch(true, true, unavailable, false));
    EXPECT_FALSE(mayhem_augment_latch(true, true, minimized, true));
    EXPECT_FALSE(mayhem_augment_latch(true, false, usable, true));
}

TEST(MayhemSurfaces, KeepThePanelWhereThePlayerHasIt) {
    const LogicalRect game{0, 0, 1920, 1080}, larger{0, 0, 2560, 1440};
    MayhemMainLayout layout;
    const auto place = [&](const LogicalRect& bounds, const LogicalRect& current, bool collapsed) {
        return layout.mayhem_build_panel_rect(bounds, current, {}, {}, collapsed, 1);
    };
    EXPECT_EQ(place(game, {0, 0, 10, 10}, false), (LogicalRect{1517, 194, 380, 440}));
    EXPECT_EQ(place(game, {600, 100, 380, 440}, false), std::nullopt) << "the player has moved it";
    const auto pill = place(game, {600, 100, 380, 440}, true);
    // The right end stays at 600 + 380 = 980, so the pill starts at 980 - 120 = 860.
    EXPECT_EQ(pill, (LogicalRect{860, 100, 120, 52})) << "folded to its right end";
    EXPECT_EQ(place(game, *pill, false), (LogicalRect{600, 100, 380, 440}));
    // The 940 pixels to the right of the panel are kept: 2560 - 940 - 380 = 1240.
    EXPECT_EQ(place(larger, {600, 100, 380, 440}, false), (LogicalRect{1240, 100, 380, 440}));
}

}
}
