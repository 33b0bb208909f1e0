/*
 * Checks that map_place_name names a point as a team sees it. Camps and halves of lanes change
 * between our and their, while the pits, the river and the lane's corner keep one name.
 */
#include "base/game/map_places.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(MapPlaces, AreNamedFromATeamsSide) {
    struct Case {
        MapPoint at;
        const char *order, *chaos;
    };
    const Case cases[] = {
        {{9945, 4312}, "dragon", "dragon"},
        {{5000, 10400}, "baron", "baron"},
        {{7750, 4050}, "our_red_buff", "their_red_buff"},
        {{7070, 10770}, "their_red_buff", "our_red_buff"},
        {{2100, 8400}, "our_gromp", "their_gromp"},
        {{1200, 5000}, "our_top_lane", "their_top_lane"},
        {{1200, 13400}, "top_lane", "top_lane"},
        {{3000, 11600}, "top_river", "top_river"},
        {{4700, 6600}, "our_blue", "their_blue"},
        {{1000, 1000}, "", ""},
    };
    for (const Case& c : cases) {
        // The flag is true for order. A point without a name is compared as an empty text.
        EXPECT_EQ(map_place_name(c.at, true).value_or(""), c.order) << c.at.x << " " << c.at.y;
        EXPECT_EQ(map_place_name(c.at, false).value_or(""), c.chaos) << c.at.x << " " << c.at.y;
    }
}

}
}
