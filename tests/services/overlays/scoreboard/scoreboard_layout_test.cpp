/*
 * Checks the arithmetic that places scoreboard rows in a game client and turns a click back into a
 * row number. The same rows are then told as JSON in the page's own pixels, and a client that is
 * too low gets neither rows nor JSON.
 */
#include "services/overlays/scoreboard/scoreboard_layout.hpp"
#include <gtest/gtest.h>

namespace tarnivel::overlays {
namespace {

const Bounds full_hd{0, 0, 1920, 1080};

TEST(ScoreboardLayout, FollowsTheGamesInterface) {
    const auto rows = scoreboard_flash_rows(full_hd, {}).value();
    EXPECT_DOUBLE_EQ(rows[0].left, 984);
    EXPECT_DOUBLE_EQ(rows[0].bottom, 404.16);
    EXPECT_DOUBLE_EQ((rows[4].top + rows[4].bottom) / 2, 604.16);
    EXPECT_EQ(scoreboard_click_tolerance(full_hd, {}), 24);
    struct Case {
        lcu::GameHudSettings hud;
        int x, y;
        std::optional<int> row;
    };
    // The first row ends at 404.16, so y = 408 lies in the gap below it and hits nothing.
    // Mirroring moves that row from x = 1008 to x = 1392.
    const Case cases[] = {{{}, 1008, 380, 0},
                          {{}, 1008, 604, 4},
                          {{}, 1008, 408, std::nullopt},
                          {{.mirrorScoreboardLayout = true}, 1392, 380, 0},
                          {{.globalScale = 0}, 995, 541, 4}};
    for (const Case& c : cases) EXPECT_EQ(scoreboard_row_at(full_hd, c.hud, c.x, c.y), c.row) << c.x << " " << c.y;
    // (600 - 100) / 1000 = 0.5 and (175 - 50) / 500 = 0.25; x = 99 is left of the client and has
    // no anchor.
    EXPECT_EQ(scoreboard_anchor_point({100, 50, 1000, 500}, 600, 175), std::pair(0.5, 0.25));
    EXPECT_EQ(scoreboard_anchor_point({100, 50, 1000, 500}, 99, 175), std::nullopt);

    const Bounds too_low{0, 0, 1920, 359};
    EXPECT_FALSE(scoreboard_flash_rows(too_low, {}));
    EXPECT_EQ(scoreboard_click_tolerance(too_low, {}), 18);
    EXPECT_TRUE(scoreboard_flash_hud_geometry(too_low, full_hd, 1, {}).is_null());
}

TEST(ScoreboardLayout, IsToldInThePagesPixels) {
    // Client pixels are shifted by the second rectangle's corner and divided by the scale: the
    // client starts at (0 + 100) / 2 = 50 and a row at (984 + 100) / 2 = 542.
    const Json told = scoreboard_flash_hud_geometry(full_hd, {-100, 0, 2000, 1080}, 2, {});
    EXPECT_EQ(told["clientRect"].to_text(), "[50.0,0.0,960.0,540.0]");
    EXPECT_EQ(told["viewport"].to_text(), "[1000.0,540.0]");
    EXPECT_EQ(told["rows"][1]["role"], "JUNGLE");
    EXPECT_EQ(told["rows"][1]["left"], 542.0);
    EXPECT_EQ(told["rows"][1]["width"], 24.0);
    EXPECT_TRUE(scoreboard_flash_hud_geometry(full_hd, full_hd, 0.4, {}).is_null());
}

}
}
