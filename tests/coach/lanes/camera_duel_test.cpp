/*
 * Tests how the opponent's health is read off a nameless bar when he and the player are the only
 * two in view. The fixture holds a frame in which the clues agree with each other, and the tests
 * spoil them one at a time; a single doubt has to give unavailable.
 */
#include <gtest/gtest.h>
#include "coach/lanes/laning_screen.hpp"

namespace tarnivel::coach {
namespace {

// The two of the middle lane, alone in the camera's view; the bars on the screen tell no champion of the enemy.
struct CameraDuelTest : testing::Test {
    CameraDuelTest() {
        // Adds the second icon, after the player's own from Screen; both are then replaced,
        // because place() puts icons in the top region and these have to be in mid.
        screen.place("CHAOS", "MID", {7600, 7600});
        screen.visual.member("minimap_positions").item(0) = icon("ORDER", "ally", {7200, 7200});
        screen.visual.member("minimap_positions").item(1) = icon("CHAOS", "enemy", {7600, 7600});
        const Json extra =
            parsed(R"({"camera_view": {"source": "minimap_camera_box", "status": "detected", "lane": "mid",
                "minimap_box_on_screen": [1600, 780, 1900, 1080], "camera_box_on_minimap": [120, 120, 180, 180]},
            "minimap": {"enabled": true, "source": "minimap_yolo_sidecar", "error": "", "box": [1600, 780, 1900, 1080]},
            "hero_health_estimates": [
                {"team": "ally", "champion": "ORDERMID", "hp_ratio": 0.82, "confidence": 0.9, "screen_anchor": [800, 500]},
                {"team": "enemy", "hp_ratio": 0.35, "confidence": 0.65, "screen_anchor": [1000, 400]}]})");
        for (const auto& [key, value] : extra.members()) screen.visual.set(key, value);
        // Set directly, as set_time would move now as well, and away from observedAtMs.
        screen.time = 400;
    }
    static Json icon(std::string_view side, std::string_view team, MapPoint at) {
        Json icon = parsed(R"({"confidence": 0.9, "bindingAuthority": "official_roster_unique_token",
                               "lane_region": "mid", "role": "MID"})");
        icon.set("championName", fmt::format("{}MID", side));
        icon.set("team", team);
        icon.set("game_coord", Json::object({{"x", at.x}, {"y", at.y}}));
        return icon;
    }
    std::string health_source(std::string_view place = "", const Json& value = {}) {
        // The frame is put back after the build, so one doubt never adds to the next.
        const Json before = screen.visual;
        if (!place.empty()) screen.visual = changed_at(before, place, value);
        const auto built = screen.build();
        screen.visual = before;
        return built ? std::string(built->opponent_health_source) : "nothing";
    }
    Screen screen{"MID"};
};

TEST_F(CameraDuelTest, TellsTheOpponentsHealthWithoutHisName) {
    const auto built = screen.build();
    ASSERT_TRUE(built);
    EXPECT_EQ(built->opponent_health_source, "camera_duel_health_v1");
    ASSERT_TRUE(built->opponent);
    EXPECT_EQ(built->opponent->hp_ratio, 0.35);
}

TEST_F(CameraDuelTest, NoDoubtIsSmallEnough) {
    // Several of these contradict another clue: minimap/box is a pixel off minimap_box_on_screen,
    // an own health of 0.6 doesn't fit 80 of 100, and the anchors are about 224 pixels apart, not
    // 100. Others miss a limit: 0.6499 where 0.65 is accepted, or an enemy bar only 5 pixels from
    // the player's.
    const std::pair<const char*, Json> doubts[] = {
        {"/camera_view/status", "guessed"},
        {"/camera_view/camera_box_on_minimap", parsed("[148, 148, 152, 152]")},
        {"/minimap/box", parsed("[1601, 780, 1900, 1080]")},
        {"/minimap/error", 0},
        {"/camera_lane", "top"},
        {"/hero_health_estimates/0/hp_ratio", 0.6},
        {"/hero_health_estimates/0/champion", "ORDERTOP"},
        {"/hero_health_estimates/1/confidence", 0.6499},
        {"/hero_health_estimates/1/hp_ratio", 1.2},
        {"/hero_health_estimates/1/screen_anchor", parsed("[803, 504]")},
        {"/hero_health_estimates/1/distance_to_self_px", 100}};
    for (const auto& [place, value] : doubts) EXPECT_EQ(health_source(place, value), "unavailable") << place;

    // Stays in the frame for the checks that follow, which move this same icon away and then
    // change the clock.
    screen.visual.member("minimap_positions").push(icon("ORDER", "ally", {7000, 7900})).set("championName", "Nobody");
    EXPECT_EQ(health_source(), "unavailable") << "a third one in view";
    screen.visual.member("minimap_positions").item(2).set("game_coord", parsed(R"({"x": 1000, "y": 1000})"));
    EXPECT_EQ(health_source(), "camera_duel_health_v1") << "he is far away";
    screen.time = 840;
    EXPECT_EQ(health_source(), "unavailable") << "the lanes dissolve";
}

}
}
