/*
 * Checks the Chinese name of the region at a point, as a team sees it, and its English
 * translation. An empty team leaves out whose side it is.
 */
#include "base/game/map_regions.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(MapRegions, HaveNamesEverywhere) {
    struct Case {
        MapPoint point;
        std::string_view team, name;
    };
    // The first two rows hold the border of the pit's surroundings: y 3013 still belongs to them,
    // 3012 doesn't. The river keeps its name for either team.
    const Case cases[] = {
        {{9945, 3013}, "", "小龙坑附近"},
        {{9945, 3012}, "", "下半野区"},
        {{5000, 9000}, "CHAOS", "上河道"},
        {{7000, 7820}, "", "中路"},
        {{3000, 5000}, "ORDER", "我方上半野区"},
        {{3000, 5000}, "CHAOS", "敌方上半野区"},
        {{3000, 5000}, "", "上半野区"},
        {{400, 400}, "ORDER", "我方基地"},
        {{400, 400}, "CHAOS", "敌方基地"},
        {{14300, 14300}, "ORDER", "敌方基地"},
        {{14300, 14300}, "", "基地"},
        {{1000, 8000}, "", "上路"},
    };
    for (const Case& c : cases) EXPECT_EQ(map_region_name(c.point, c.team), c.name) << c.point.x << "," << c.point.y;
    EXPECT_EQ(english_region_name("敌方上半野区"), "the enemy's upper jungle");
    EXPECT_EQ(english_region_name("我方基地"), "your base");
    EXPECT_EQ(english_region_name("下半野区"), "the lower jungle");
    EXPECT_EQ(english_region_name("大龙坑附近"), "Baron's pit");
}

}
}
