/*
 * Checks how the anchor of a health bar on the screen becomes a place on the map. The anchor is
 * first placed within the camera's box on the minimap, then scaled to a map of 14820 units whose y
 * axis points up. The tests change the fixture's evidence or calibration step by step, and later
 * checks build on earlier changes.
 */
#include "coach/facts/champion_tracker/screen_projection.hpp"
#include <gtest/gtest.h>
#include "coach/facts/champion_tracker/calibration.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// A screen of 1296 by 720 with a minimap of 200 by 200 in its corner; the camera shows 40 by 20 of that.
struct ScreenProjection : testing::Test {
    Json evidence = parsed(R"({"roi": [0, 0, 1296, 720], "sourceFrameId": 42,
        "cameraView": {"minimap_box_on_screen": [1096, 520, 1296, 720], "camera_box_on_minimap": [100, 60, 140, 80]},
        "selfIdentityBinding": {"status": "bound", "selfChampionKey": "Jinx", "sourceFrameId": "42", "heroId": 3},
        "hero_health_estimates": [
            {"team": "ally", "confidence": 0.65, "id": 3, "screen_anchor": [0, 0]},
            {"team": "ally", "confidence": 0.65, "champion": "Lulu", "screen_anchor": [648, 360]}]})");
    Json calibration = parsed(R"({"screen_offset": 0, "screen_projection": {
        "self": {"camera_extent": "full", "self_identity": "bound"}, "ally": {"camera_extent": "full"}}})");

    // The player is "jinx" in each call, so asking for her uses the rules for "self", and anybody
    // else those for "ally".
    std::optional<MapPoint> place(std::string_view champion) {
        return project_health_bar_anchor(evidence, champion, "jinx", calibration);
    }
    Json& bar(std::size_t index) { return evidence.member("hero_health_estimates").item(index); }
};

TEST_F(ScreenProjection, FindsThePlaceThatTheCameraShows) {
    // Jinx's anchor is the screen's top left corner, hence (100, 60) on the minimap: half of the
    // width, and 1 - 60/200 = 0.7 of the height. Lulu's is the centre, hence (120, 70), which
    // gives 0.6 and 0.65.
    const auto jinx = place("jinx"), lulu = place("lulu");
    ASSERT_TRUE(jinx && lulu);
    EXPECT_NEAR(jinx->x, 7410, 1e-6);
    EXPECT_NEAR(jinx->y, 14820 * 0.7, 1e-6);
    EXPECT_NEAR(lulu->x, 14820 * 0.6, 1e-6);
    EXPECT_NEAR(lulu->y, 14820 * 0.65, 1e-6);
    calibration.member("screen_projection").member("ally").set("offset", 180);
    EXPECT_NEAR(place("lulu")->y, 14820 * 0.625, 1e-6) << "a quarter of the screen further down";
}

TEST_F(ScreenProjection, TakesNoHealthBarThatMayBeAnothers) {
    bar(1).set("confidence", 0.64);
    EXPECT_FALSE(place("lulu"));
    // Raised again, so that only the second bar can be the reason for the next refusal.
    bar(1).set("confidence", 0.9);
    // The copy is made first, because bar(1) refers into the very list that grows.
    evidence.member("hero_health_estimates").push(Json(bar(1)));
    EXPECT_FALSE(place("lulu")) << "there are two";
    evidence.set("sourceFrameId", 43);
    EXPECT_FALSE(place("jinx")) << "the player was recognised in another frame";
    // A distance of 0 identifies the player only where the calibration says "bound_or_zero".
    bar(0).set("distance_to_self_px", 0);
    EXPECT_FALSE(place("jinx"));
    calibration.member("screen_projection").member("self").set("self_identity", "bound_or_zero");
    EXPECT_TRUE(place("jinx"));
}

TEST_F(ScreenProjection, NeedsTheWholeCamera) {
    // A box without any width can't be scaled.
    evidence.member("cameraView").set("camera_box_on_minimap", parsed("[100, 60, 100, 80]"));
    EXPECT_FALSE(place("lulu"));
    evidence.member("cameraView").set("camera_box_on_minimap", parsed("[100, 190, 140, 240]"));
    EXPECT_FALSE(place("lulu")) << "below the map";
}

}
}
