/*
 * Checks that raw lane readings become Chinese summary lines, one frame age and lane entries with
 * keys in both spellings, and that input without a known lane gives null.
 */
#include "coach/guidance/lane_pressure.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(LanePressure, IsSummedUpForTheLanesThatWereSeen) {
    // The number 1 counts as pressing and "no" does not, so bot adds no line. The age is the older
    // of 120 and 480.
    const Json summary = build_lane_pressure_summary(parsed(R"({
        "top": {"is_ally_pressing": 1, "frame_age_ms": 120, "linePosition": {"map_side": " ally ", "avgProgress": 0.5}},
        "mid": {"isEnemyPressing": true, "is_ally_pressing": "yes"},
        "bot": {"is_ally_pressing": "no", "frameAgeMs": 480}})"));
    EXPECT_EQ(summary["lanePressureSummary"], Json::array({"上路我方压线", "中路敌方压线"}));
    EXPECT_EQ(summary["lane_pressure_frame_age_ms"], Json(480));
    EXPECT_EQ(
        summary["lanes"]["top"]["line_position"],
        parsed(R"({"avgProgress": 0.5, "avg_progress": 0.5, "mapSide": "ally", "map_side": "ally", "semantic": ""})"));
    for (const char* nothing : {"null", "{}", R"({"river": {}})"})
        EXPECT_TRUE(build_lane_pressure_summary(parsed(nothing)).is_null()) << nothing;
}

}
}
