/*
 * Checks where the strip over the row of champions lies for a given client area and display scale,
 * and that a very narrow client area gets none.
 */
#include "services/mayhem/hero_slot_strip.hpp"
#include <gtest/gtest.h>

namespace tarnivel::mayhem {
namespace {

TEST(HeroSlotStrip, LiesOverTheRowOfChampions) {
    struct Case {
        Bounds client;
        double scale;
        std::optional<MayhemHeroSlotStrip> expected;
    };
    // Client pixels are divided by the scale first: 150 / 1.5 puts the left edge at 100, and 350
    // of the 1280 scaled units more give 450.
    const Case cases[] = {
        {{150, 300, 1920, 1080}, 1.5, MayhemHeroSlotStrip{450, 258, 578, 26, 14}},
        {{0, 0, 3440, 1440}, 1, MayhemHeroSlotStrip{942, 117, 1552, 42, 24}},
        {{0, 0, 127, 1000}, 1, {}},
    };
    for (const Case& c : cases) EXPECT_EQ(mayhem_hero_slot_strip(c.client, c.scale), c.expected) << c.client.width;
}

}
}
