/*
 * When another icon covers the player's own on the minimap, he is most likely still under it, and
 * these tests fix how long and when that is believed. A first frame shows Ahri and leaves an
 * anchor in the memory; later frames either confirm the anchor, move it or drop it. look() returns
 * a record while she counts as hidden and null otherwise. Since the outcome depends on the frame
 * before, the tests go through see_self() first.
 */
#include "coach/facts/status_occlusion.hpp"
#include <gtest/gtest.h>
#include "coach/facts/minimap_scene.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

struct StatusOcclusion : testing::Test {
    Json look(const Json& frame, std::uint64_t now_ms) {
        return evaluate_status_occlusion(memory, live_match(match), frame, "7001", now_ms);
    }
    // Starts over with Ahri seen at pixel 100 at 1000 ms. She is in plain sight, so there is no
    // record yet, only an anchor.
    void see_self() {
        memory = {};
        const Json frame = minimap_frame("f1", 1000, Json::array({minimap_icon("Ahri", "ally", 100)}));
        ASSERT_EQ(look(frame, 1000), Json());
        ASSERT_TRUE(memory.anchor);
    }

    SelfOcclusionMemory memory;
    const Json match = minimap_match();
};

TEST_F(StatusOcclusion, KeepsThePlayersPlaceForTwoSeconds) {
    see_self();
    Json frame =
        minimap_frame("f2", 1500, Json::array({minimap_icon("Zed", "enemy", 104), minimap_icon("Lux", "ally", 30)}));
    // The frame has to stay fresh past 3000 ms, or its own age could end the record before the
    // anchor's does.
    frame.set("freshForMs", 3000);
    const Json hidden = look(frame, 1500);
    EXPECT_EQ(hidden["schemaVersion"], Json("self_icon_occlusion_v1"));
    EXPECT_EQ(hidden["champion"], Json("ahri"));
    EXPECT_EQ(hidden["occluderChampion"], Json("Zed"));
    EXPECT_EQ(hidden["point"]["x"], Json(100 * map_units_per_pixel));
    // Two seconds count from 1000, when she was last seen, and not from the frame at 1500 that
    // hides her.
    EXPECT_EQ(hidden["expiresAtMs"], Json(3000));
    EXPECT_FALSE(look(frame, 2999).is_null());
    EXPECT_TRUE(look(frame, 3000).is_null());
    EXPECT_FALSE(memory.anchor);
}

TEST_F(StatusOcclusion, ForgetsItWhenThePlayerMayHaveGone) {
    const Json zed = minimap_icon("Zed", "enemy", 104), lux = minimap_icon("Lux", "ally", 96),
               far = minimap_icon("Lux", "ally", 30);
    const auto frame = [](Json icons) { return minimap_frame("f2", 1500, std::move(icons)); };
    const auto without_place = [](Json icon) {
        icon.erase("game_coord");
        return icon;
    };
    // What is left afterwards: all of it, the match without the anchor, or not even the match.
    enum Kept { anchor, match_only, nothing };
    struct Case {
        const char* name;
        Json frame;
        bool is_hidden;
        Kept kept;
    };
    // Zed at 104 and Lux at 96 are both 4 pixels from the anchor, so with both there nobody can
    // say who covers her. An Ahri icon without a place supports the anchor at 101 and refutes it
    // at 150. Frames that contradict the order of time clear the match as well.
    const Case cases[] = {
        {"hidden", frame(Json::array({zed, far})), true, anchor},
        {"under which of them", frame(Json::array({zed, lux})), false, match_only},
        {"under nobody", frame(Json::array({far})), false, match_only},
        {"one champion in two places", frame(Json::array({lux, far})), false, match_only},
        {"still half seen", frame(Json::array({zed, without_place(minimap_icon("Ahri", "ally", 101))})), true, anchor},
        {"half seen elsewhere", frame(Json::array({zed, without_place(minimap_icon("Ahri", "ally", 150))})), false,
         match_only},
        {"two of the player", frame(Json::array({minimap_icon("Ahri", "ally", 100), minimap_icon("Ahri", "ally", 30)})),
         false, match_only},
        {"another minimap", changed(frame(Json::array({zed})), R"({"minimap":{"box":[0,0,200,200]}})"), false,
         match_only},
        {"no icons", frame({}), false, match_only},
        {"one frame, two times", changed(frame(Json::array({zed})), R"({"sourceFrameId":"f1"})"), false, nothing},
        {"from before", changed(frame(Json::array({zed})), R"({"observedAtMs":999})"), false, nothing},
    };
    for (const Case& c : cases) {
        // Each case needs the anchor anew, because most of them destroy it.
        see_self();
        EXPECT_EQ(!look(c.frame, 1500).is_null(), c.is_hidden) << c.name;
        EXPECT_EQ(memory.anchor.has_value(), c.kept == anchor) << c.name;
        EXPECT_EQ(memory.game_key.empty(), c.kept == nothing) << c.name;
        EXPECT_EQ(memory.last_now_ms, 1500U) << c.name;
    }
}

TEST_F(StatusOcclusion, TakesEachNewSightingOfThePlayer) {
    see_self();
    // The changes go to the icon, which can carry a time other than its frame's. 0 stands for no
    // anchor, as no icon here is at pixel 0.
    const auto seen = [&](const char* frame, std::uint64_t at, const char* changes) {
        look(minimap_frame(frame, at, Json::array({changed(minimap_icon("Ahri", "ally", 120), changes)})), at);
        return memory.anchor ? memory.anchor->at.x / map_units_per_pixel : 0;
    };
    // An icon as old as the anchor leaves it at 100. One older than the anchor, as in f6, takes it
    // away.
    EXPECT_DOUBLE_EQ(seen("f2", 1200, R"({"sourceFrameId":"f2","observedAtMs":1000})"), 100) << "not newer";
    EXPECT_DOUBLE_EQ(seen("f3", 1300, "{}"), 120);
    EXPECT_EQ(seen("f4", 1400, R"({"observedAtMs":1401})"), 0) << "seen after its frame";
    EXPECT_DOUBLE_EQ(seen("f5", 1500, "{}"), 120);
    EXPECT_EQ(seen("f6", 1600, R"({"observedAtMs":1499})"), 0) << "older than the last one";
}

}
}
