/*
 * Checks the optional fusion, which works inside the tracker while the calibration holds
 * "p15_experimental". The tests go through the scene's at() and look at admitted estimates only.
 * Every fused() call moves the shared state on, so a repeated call is a repeated frame and not a
 * harmless question.
 */
#include "coach/facts/champion_tracker/fusion.hpp"
#include <gtest/gtest.h>
#include <numbers>
#include "coach/facts/champion_tracker/tracked_scene.hpp"

namespace tarnivel::coach {
namespace {

struct Fusion : testing::Test, TrackedScene {
    Fusion() { set(R"({"enabled": true})"); }
    // Replaces all options at once, so whatever a test leaves out is off.
    void set(std::string_view options) { calibration.set("p15_experimental", parsed(options)); }

    std::optional<TrackedChampionEstimate> fused(double seconds, std::string_view champion) {
        const auto result = at(seconds);
        const auto* found = estimate_of(result.admitted, champion);
        // A copy is returned because the pointer leads into a result that ends with this call.
        return found ? std::optional(*found) : std::nullopt;
    }
};

TEST_F(Fusion, ADoubtfulIconNeedsASecondFrame) {
    see("ally", "Lulu", 5000, 7000, 0.5);
    see("enemy", "Zed", 5000, 7000, 0.2);
    ASSERT_TRUE(fused(0, "lulu"));
    EXPECT_EQ(fused(0, "lulu")->radius, 250);
    EXPECT_FALSE(fused(0, "zed")) << "the same frame again";
    EXPECT_TRUE(fused(0.5, "zed"));

    see_nobody();
    // From 0.5 to 1.5 Zed would have moved 1501 units in one second.
    see("enemy", "Zed", 6501, 7000, 0.2);
    EXPECT_FALSE(fused(1.5, "zed")) << "nobody goes so far in a second";
    EXPECT_TRUE(fused(3.5, "zed"));
    EXPECT_FALSE(fused(5.6, "zed")) << "that was too long ago";
}

TEST_F(Fusion, TakesTheLikelierIcon) {
    set(R"({"enabled": true, "motion_hint": true})");
    see("ally", "Lulu", 5000);
    fused(0, "lulu");
    see_nobody();
    // The far icon is a little surer, but 200 units in a second are likelier than 7000. Once the
    // near one has a detectionConfidence of 1.2, beyond 1, the far one is taken.
    see("ally", "Lulu", 12000, 7000, 0.85);
    see("ally", "Lulu", 5200, 7000, 0.8);
    EXPECT_EQ(fused(1, "lulu")->at.x, 5200);
    evidence.member("minimap_positions").item(1).set("detectionConfidence", 1.2);
    EXPECT_EQ(fused(2, "lulu")->at.x, 12000);
}

TEST_F(Fusion, CarriesAlliesOn) {
    set(R"({"enabled": true, "carry": true})");
    see("ally", "Lulu", 5000);
    see("enemy", "Zed", 5000);
    fused(0, "lulu");
    see_nobody();
    // The radius fits 250 at the sighting plus 600 a second: 250 + 6000. After 100 seconds that
    // would be 60250, so the map's diagonal limits it.
    EXPECT_EQ(fused(10, "lulu")->radius, 6250);
    EXPECT_FALSE(fused(10, "zed"));
    EXPECT_DOUBLE_EQ(fused(100, "lulu")->radius, 14820 * std::numbers::sqrt2);
    player(1).set("isDead", true);
    EXPECT_FALSE(fused(101, "lulu"));
    player(1).set("isDead", false);
    EXPECT_FALSE(fused(102, "lulu")) << "fountains are switched off";
}

TEST_F(Fusion, FallsBackOnWhatTheTrackerKnows) {
    set(R"({"enabled": true, "fountain_and_events": true})");
    player(1).set("isDead", true);
    see("enemy", "Zed", 5000);
    at(0);
    player(1).set("isDead", false);
    see_nobody();
    EXPECT_EQ(fused(1, "lulu")->source, EstimateSource::respawn);
    EXPECT_EQ(fused(2, "lulu")->source, EstimateSource::retained);
    EXPECT_FALSE(fused(2, "zed")) << "of enemies only what is seen";
    // Taking the options away also drops the state that fusion had built up.
    calibration.erase("p15_experimental");
    EXPECT_FALSE(fused(3, "lulu"));
    EXPECT_FALSE(state.fusion_state);
}

}
}
