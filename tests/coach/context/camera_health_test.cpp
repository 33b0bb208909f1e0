/*
 * Checks when health bars read from the screen may be tied to the enemies of a lane. That takes
 * agreement between the camera's view, the icons on the minimap, the health estimates and the
 * lineup. The tests start from one observation that holds and change a single thing in a fresh
 * copy, so a wrong answer points to that change. Points and limits are given in minimap pixels,
 * apart from the minimap's own box, which is placed on the screen.
 */
#include "coach/context/camera_health.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// A minimap of 200 by 200 pixels; the camera shows a part of the bottom lane with both enemies in it.
Json observation() {
    // The camera box covers x 100 to 150 and y 100 to 140, so Jinx and Thresh are inside and Zed
    // at (20, 20) is far outside. Two enemy bars match the two visible enemies. The second bar has
    // no name and tells its health as health_pct, where 0 is a usable value. The ally's bar needs
    // neither confidence nor health.
    return parsed(R"({
        "camera_view": {"source": "minimap_camera_box", "status": "detected", "currentLane": "bot",
                        "camera_box_on_minimap": [100, 100, 150, 140], "minimap_box_on_screen": [1000, 800, 1200, 1000]},
        "minimap": {"enabled": true, "source": "minimap_yolo_sidecar", "box": [1000, 800, 1200, 1000], "error": ""},
        "minimap_positions": [
            {"championName": "Jinx", "team": "enemy", "confidence": 0.9, "game_coord": {"x": 9000, "y": 5000}, "minimap_point": [120, 120]},
            {"championName": "Thresh", "team": "enemy", "confidence": 0.9, "game_coord": {"x": 9000, "y": 5000}, "minimap_point": [130, 120]},
            {"championName": "Ahri", "team": "ally", "confidence": 0.9, "game_coord": {"x": 9000, "y": 5000}, "minimap_point": [110, 120]},
            {"championName": "Zed", "team": "enemy", "confidence": 0.9, "game_coord": {"x": 7000, "y": 7000}, "minimap_point": [20, 20]}],
        "hero_health_estimates": [
            {"championName": "Jinx", "team": "enemy", "confidence": 0.65, "hp_ratio": 1.0},
            {"team": "enemy", "confidence": 0.9, "health_pct": 0},
            {"team": "ally"}]})");
}

Json lane_state() {
    return parsed(R"({"enemy": {"ADC": {"championName": "Jinx"}, "SUPPORT": {"championName": "Thresh"}}})");
}

TEST(CameraHealth, HoldsWhenEveryEnemyOfTheLaneIsSeen) {
    EXPECT_TRUE(camera_health(observation(), lane_state(), "bot"));
    // The view is marked as bot, so it says nothing about another lane.
    EXPECT_FALSE(camera_health(observation(), lane_state(), "mid"));
    EXPECT_FALSE(camera_health({}, {}, "bot"));
}

TEST(CameraHealth, AnyDoubtIsANo) {
    struct Case {
        const char *name, *place, *member, *value;
    };
    // The place is a path of member names or indexes below the observation.
    const Case cases[] = {
        {"only one of two is in view", "minimap_positions/1", "minimap_point", "[20, 20]"},
        {"outside by more than the margin", "minimap_positions/1", "minimap_point", "[152.1, 120]"},
        {"somebody else's icon is in view", "minimap_positions/3", "minimap_point", "[120, 120]"},
        {"somebody else's box reaches in", "minimap_positions/3", "bbox_minimap", "[80, 80, 101, 101]"},
        {"an unusable position far away", "minimap_positions/3", "game_coord",
         R"({"x": 1, "y": 1, "xy_valid": false})"},
        {"neither friend nor enemy", "minimap_positions/2", "team", R"("neutral")"},
        {"an uncertain icon", "minimap_positions/0", "confidence", "0"},
        {"an uncertain health bar", "hero_health_estimates/0", "confidence", "0.64"},
        {"more than full health", "hero_health_estimates/0", "hp_ratio", "1.01"},
        {"the health of nobody", "hero_health_estimates/2", "team", "null"},
        {"two bars of one enemy", "hero_health_estimates/1", "championName", R"("Jinx")"},
        {"a bar of another enemy", "hero_health_estimates/1", "championName", R"("Zed")"},
        {"a bar is missing", "hero_health_estimates/1", "team", R"("ally")"},
        {"another minimap", "minimap", "box", "[1000, 800, 1200, 1000.5]"},
        {"a failed reading", "minimap", "error", R"("no frame")"},
        {"a guessed view", "camera_view", "status", R"("estimated")"},
        {"a view beyond the minimap", "camera_view", "camera_box_on_minimap", "[100, 100, 201, 140]"},
    };
    for (const Case& c : cases) {
        Json changed = observation();
        const std::string_view place = c.place;
        // Without a slash the member is set on the named object itself. With one, the last
        // character is the index, so "minimap_positions/3" gives '3' - '0' = 3; an index of two
        // digits wouldn't work.
        const std::size_t slash = place.find('/');
        Json& list = changed.member(place.substr(0, slash));
        (slash == place.npos ? list : list.item(static_cast<std::size_t>(place.back() - '0')))
            .set(c.member, parsed(c.value));
        EXPECT_FALSE(camera_health(changed, lane_state(), "bot")) << c.name;
    }
}

TEST(CameraHealth, IconsAtTheEdgeCountAndTheDeadDoNot) {
    Json at_edge = observation();
    // 152 is 2 pixels past the right edge at 150, which the margin still allows.
    at_edge.member("minimap_positions").item(0).set("minimap_point", Json::array({152, 120}));
    at_edge.member("minimap_positions").item(1).set("minimap_point", Json::array({160, 120}));
    // The point at 160 alone would be out of view, but the box begins at 151 and so reaches into
    // the margin.
    at_edge.member("minimap_positions").item(1).set("bbox_minimap", Json::array({151, 110, 169, 130}));
    EXPECT_TRUE(camera_health(at_edge, lane_state(), "bot"));

    Json one_dead = lane_state();
    // A dead enemy isn't expected in view, so an icon of Thresh there contradicts the lineup.
    one_dead.member("enemy").member("SUPPORT").set("dead", true);
    EXPECT_FALSE(camera_health(observation(), one_dead, "bot")) << "the dead one is in view";
    Json all_dead = one_dead;
    all_dead.member("enemy").member("ADC").set("dead", true);
    // With nobody left alive the answer is a no as well, not a yes for want of enemies to look
    // for.
    EXPECT_FALSE(camera_health(observation(), all_dead, "bot"));
}

}
}
