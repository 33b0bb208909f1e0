/*
 * Checks how minimap icons and written reports are turned into lanes, progress along a lane and a
 * chance to gank. Icons are built with icon() and altered by small JSON changes; the cases show
 * which source wins when several speak, and what is left when none does.
 */
#include "coach/facts/lane_positions.hpp"
#include <gtest/gtest.h>
#include "coach/facts/position_reports.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

Json icon(std::string_view champion, std::string_view team, MapPoint at) {
    return Json::object({{"champion", champion},
                         {"team", team},
                         {"confidence", 0.9},
                         {"game_coord", Json::object({{"x", at.x}, {"y", at.y}})}});
}

TEST(LanePositions, ThePlayersPlaceIsShownOrReported) {
    const OwnChampion vi{"ORDER", "Vi"};
    // Gives the name of the source that puts Vi at the lane, or an empty string if none does.
    const auto source = [&](std::string_view changes, std::string_view reports, std::string_view lane) {
        const Json seen =
            Json::object({{"minimap_positions", Json::array({changed(icon("Vi", "ally", {3000, 9000}), changes)})}});
        return self_position_source(seen, parsed(reports), vi, lane);
    };
    EXPECT_EQ(source(R"({"lane_region": "bot"})", "{}", "bot"), "ostrel_self_minimap_lane_region");
    // A region naming another lane does not settle it; the coordinates are asked next and put her
    // at top.
    EXPECT_EQ(source(R"({"lane_region": "bot"})", "{}", "top"), "ostrel_self_minimap_coord");
    EXPECT_EQ(source(R"({"semantic": {"zone_role": "dragon_pit"}})", "{}", "bot"), "ostrel_self_minimap_semantic");
    // The raw team contradicts "ally", so the icon is not taken for the player's own. In the next
    // case the icon is an enemy's and the report's upper half answers instead.
    EXPECT_EQ(source(R"({"teamRaw": "CHAOS"})", "{}", "top"), "");
    EXPECT_EQ(source(R"({"team": "enemy"})", R"({"runtimeEvidence": {"selfPosition": {"half": "upper"}}})", "top"),
              "runtime_self_position");
}

TEST(LanePositions, AnUnsureProgressIsTakenForLess) {
    // An estimated place with this radius is drawn 0.1 towards the middle, 0.7 to 0.6, but never
    // across it: 0.45 stops at 0.5 instead of reaching 0.55. The semantic progress goes before the
    // plain one.
    const std::pair<const char*, std::optional<double>> cases[] = {
        {R"({"progress": 0.7})", 0.7},
        {R"({"semantic": {"progress": 0.3}, "progress": 0.7})", 0.3},
        {R"({"progress": 0.7, "estimated": true, "positionRadius": 1482})", 0.6},
        {R"({"progress": 0.45, "estimated": true, "positionRadius": 1482})", 0.5},
        {"{}", {}},
    };
    for (const auto& [entry, expected] : cases) {
        const auto progress = lane_progress_of(parsed(entry));

        // No progress is compared as -1, which no expected value uses.
        EXPECT_NEAR(progress.value_or(-1), expected.value_or(-1), 1e-9) << entry;
    }
    EXPECT_NEAR(*depth_in_own_half("ORDER", {}, 0.47), 0.01, 1e-9);
    EXPECT_FALSE(depth_in_own_half("ORDER", {}, 0.6));
    // The segment's tag decides before the progress: 0.6 alone gave no depth just above.
    EXPECT_EQ(depth_in_own_half("ORDER", parsed(R"({"semantic": {"segment_tag": "blue_inner"}})"), 0.6), 0.01);
}

TEST(LanePositions, AlliesOfTheLaneAreFoundAndMayBeAtHome) {
    const Json champions = parsed(R"({"ally": {"TOP": {"champion": "Garen"}}})");
    const auto found = [&](MapPoint at) {
        return champion_lane_position(Json::object({{"minimap_positions", Json::array({icon("Garen", "ally", at)})}}),
                                      champions, "ORDER", "top");
    };
    // The first flag tells that the laner was found, the second that he is at home; 200 units
    // further along x he no longer is.
    EXPECT_EQ(found({2500, 2000}), (LaneAllies{true, true}));
    EXPECT_EQ(found({2700, 2000}), (LaneAllies{true, false}));
    EXPECT_EQ(champion_lane_position({}, champions, "ORDER", "top"), LaneAllies());
}

TEST(LanePositions, AJunglerCanComeToAPushedAlly) {
    const Json champions =
        parsed(R"({"ally": {"TOP": {"champion": "Garen"}}, "enemy": {"TOP": {"champion": "Darius"}}})");
    // Vi waits at (4000, 9000). An ally at (6500, 12500) is about 4300 away and within reach, at
    // (6500, 13500) about 5150 and out of it.
    const auto is_set_up = [&](MapPoint ally_at, double progress, std::initializer_list<Json> enemies) {
        const Json ally = icon("Garen", "ally", ally_at);
        Json seen = Json::array(enemies);
        seen.push(icon("Vi", "ally", {4000, 9000}));
        return gank_setup_for_pushed_ally(Json::object({{"minimap_positions", seen}}), champions, {"ORDER", "Vi"},
                                          "top", {ally, progress, true});
    };
    EXPECT_TRUE(is_set_up({6500, 12500}, 0.57, {}));
    EXPECT_FALSE(is_set_up({6500, 13500}, 0.57, {})) << "too far";
    EXPECT_FALSE(is_set_up({6500, 12500}, 0.55, {})) << "not far enough in, and nobody to fight";
    // At 0.55 the enemy laner close to the ally makes up for the missing progress.
    EXPECT_TRUE(is_set_up({6500, 12500}, 0.55, {icon("Darius", "enemy", {7000, 13000})}));
}

TEST(PositionReports, SpeakInManyWays) {
    EXPECT_EQ(runtime_target_lane(parsed(R"({"gank_lane": "Bottom"})")), "bot");
    const Json context = parsed(R"({"enemyJunglerLastSeen": "top",
                                    "runtimeEvidence": {"jungleRuntimeEvidence": {"enemyJunglerSide": "bot"}}})");
    // The runtime evidence outweighs the last seen place when they disagree.
    EXPECT_EQ(read_known_enemy_jungle_position(context), "bot");
    EXPECT_TRUE(reported_near_lane(parsed(R"({"camp": "Krugs"})"), "bot"));
    EXPECT_FALSE(reported_near_lane(parsed(R"({"camp": "Krugs"})"), "mid"));
    EXPECT_TRUE(reported_near_lane(parsed(R"({"zone": "河道"})"), "mid"));
    // The upper half takes in mid as well as top, but not bot.
    EXPECT_TRUE(reported_at_lane(parsed(R"({"self_position": {"half": "upper"}})"), "mid"));
    EXPECT_FALSE(reported_at_lane(parsed(R"({"self_position": {"half": "upper"}})"), "bot"));
}

}
}
