/*
 * Allies who walk over one another hide each other's icons, and these tests check when a hidden
 * one may still be taken to be there. meet() lays down the starting point, Garen at 100 and Lux at
 * 105, and the next frame decides whether Garen moves along with her or is given up. Memory
 * carries the tracks between frames, so their order and times matter as much as their icons. The
 * last tests cover those who read the result: which positions stand for a frame, how many heroes
 * are on the screen and how far off a hidden ally can be.
 */
#include "coach/facts/status_presence.hpp"
#include <gtest/gtest.h>
#include "coach/facts/minimap_scene.hpp"
#include "coach/facts/presence_readers.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

const auto ally = [](std::string_view champion, double x) { return minimap_icon(champion, "ally", x); };

// Who is on the map: "Garen~ Lux" when Garen is only taken to be there; "nothing" for an empty record.
std::string positions_in(const Json& presence) {
    // An empty record has no positions at all, which is not the same as a map without anybody on
    // it.
    if (!presence.contains("positions")) return "nothing";
    std::string all;
    for (const Json& entry : presence["positions"].items())
        all += fmt::format("{}{}{}", all.empty() ? "" : " ", *entry["champion"].as_text(),
                           entry["estimated"].as_bool() == true ? "~" : "");
    return all;
}

struct StatusPresence : testing::Test {
    Json look(const Json& frame) {
        // The frame's own time serves as the present, so no frame here is stale when it is looked
        // at.
        return evaluate_status_presence(memory, live_match(match), frame, "7001", *frame["observedAtMs"].as_u64());
    }
    // Lux walks over Garen.
    void meet() {
        // Memory and match are both put back, since the loops below change the players and leave
        // tracks behind.
        memory = {};
        match = minimap_match();
        ASSERT_EQ(positions_in(look(minimap_frame("f1", 10'000, Json::array({ally("Garen", 100), ally("Lux", 105)})))),
                  "Garen Lux");
    }

    OverlapPresenceMemory memory;
    Json match = minimap_match();
};

TEST_F(StatusPresence, TakesAHiddenAllyAlongWithTheOneAboveHim) {
    meet();
    const Json frame = minimap_frame("f2", 10'250, Json::array({ally("Lux", 109)}));
    Json presence = look(frame);
    EXPECT_EQ(positions_in(presence), "Lux Garen~");
    const Json& garen = presence["allies"][0];
    EXPECT_EQ(garen["champion"], Json("garen"));
    EXPECT_EQ(garen["carriers"], parsed(R"(["lux"])"));
    // Lux went from 105 to 109, so Garen is moved by the same 4 pixels, from 100 to 104.
    EXPECT_NEAR(*garen["x"].as_f64(), 104 * map_units_per_pixel, 0.01);
    EXPECT_NEAR(*garen["radius"].as_f64(), std::hypot(0.1, 0.1) * 7410, 0.01);
    // Being carried along is no measurement: the time stays that of his last own icon.
    EXPECT_EQ(garen["lastMeasuredAtMs"], Json(10'000));
    EXPECT_EQ(positions_in(look(frame)), "Lux Garen~") << "the same frame once more";

    // Only the one who hides him tells where he goes.
    EXPECT_EQ(positions_in(look(minimap_frame("f3", 10'500, Json::array({ally("Lux", 112)})))), "Lux Garen~");
    // Ahri now covers Lux, who becomes an estimate herself. Garen was already one and hung on Lux,
    // so with her out of sight he is lost.
    EXPECT_EQ(positions_in(look(minimap_frame("f4", 10'750, Json::array({ally("Ahri", 107)})))), "Ahri Lux~");
    // Lux is back, but Garen isn't: once given up, he needs an icon of his own.
    EXPECT_EQ(positions_in(look(minimap_frame("f5", 11'000, Json::array({ally("Lux", 112)})))), "Lux");
}

TEST_F(StatusPresence, GivesAnAllyUpWhoMayHaveGone) {
    const auto seen_badly = [](Json icon) {
        icon.set("confidence", 0);
        return icon;
    };
    struct Case {
        const char* name;
        Json icons;
        const char* garen;  // changes to him
        const char* expected;
    };
    // In a quarter of a second 4 pixels are possible and 5 are too many. Ahri at 103 may take over
    // both, because Garen and Lux had icons in the frame before. A Garen seen elsewhere, even with
    // confidence 0, ends the estimate, and so does Teleport, here under its Chinese name, as he
    // could be anywhere.
    const Case cases[] = {
        {"taken along", Json::array({ally("Lux", 109)}), "{}", "Lux Garen~"},
        {"nobody walks so fast", Json::array({ally("Lux", 110)}), "{}", "Lux"},
        {"nobody is above him", Json::array({ally("Ahri", 30)}), "{}", "Ahri"},
        {"an enemy is above him", Json::array({minimap_icon("Zed", "enemy", 100)}), "{}", "Zed"},
        {"somebody has come to him", Json::array({ally("Ahri", 103)}), "{}", "Ahri Garen~ Lux~"},
        {"perhaps seen elsewhere", Json::array({ally("Lux", 109), seen_badly(ally("Garen", 30))}), "{}", "Lux Garen"},
        {"dead", Json::array({ally("Lux", 109)}), R"({"isDead":true})", "Lux"},
        {"can travel", Json::array({ally("Lux", 109)}),
         R"({"summonerSpells":{"summonerSpellTwo":{"displayName":"传送"}}})", "Lux"},
        {"seen twice", Json::array({ally("Lux", 109), ally("Garen", 100), ally("Garen", 30)}), "{}", "Lux Garen Garen"},
    };
    for (const Case& c : cases) {
        meet();
        Json& garen = match.member("allPlayers").item(1);
        // This has to follow meet(), which makes the match anew. Place 1 is Garen.
        garen = changed(garen, c.garen);
        EXPECT_EQ(positions_in(look(minimap_frame("f2", 10'250, c.icons))), c.expected) << c.name;
        // The ending is enough to tell whether Garen has a track: where he is estimated, the text
        // ends in ~, though in one case that belongs to Lux.
        EXPECT_EQ(memory.tracks.contains("garen"), std::string_view(c.expected).ends_with('~')) << c.name;
    }
}

TEST_F(StatusPresence, BeginsAnewWhenTheFramesDontFollowOneAnother) {
    const Json lux = Json::array({ally("Lux", 105)});
    const auto moved = [](Json frame) {
        frame.set("minimap", parsed(R"({"box":[11,20,211,220]})"));
        return frame;
    };
    struct Case {
        const char* name;
        Json frame;
        const char* expected;
    };
    // Three seconds between frames are still in time, 3001 ms are not. A gap, a step back or
    // another minimap only costs the estimate, and Lux stays. When name and time contradict the
    // frame before, or there are no icons, the whole record is empty.
    const Case cases[] = {
        {"in time", minimap_frame("f2", 13'000, lux), "Lux Garen~"},
        {"too late", minimap_frame("f2", 13'001, lux), "Lux"},
        {"from before", minimap_frame("f0", 9'999, lux), "Lux"},
        {"another minimap", moved(minimap_frame("f2", 10'250, lux)), "Lux"},
        {"one frame, two times", minimap_frame("f1", 10'250, lux), "nothing"},
        {"two frames, one time", minimap_frame("f2", 10'000, lux), "nothing"},
        {"no icons", minimap_frame("f2", 10'250, {}), "nothing"},
    };
    for (const Case& c : cases) {
        meet();
        EXPECT_EQ(positions_in(look(c.frame)), c.expected) << c.name;
    }
    // Estimates need a player who is surely alive and in a known team. An unknown isDead counts
    // against him just as a death does.
    for (const char* me : {R"({"isDead":true})", R"({"isDead":null})", R"({"team":"BLUE"})"}) {
        meet();
        Json& self = match.member("allPlayers").item(0);
        self = changed(self, me);
        EXPECT_EQ(look(minimap_frame("f2", 10'250, lux)),
                  parsed(R"({"schemaVersion":"ally_overlap_presence_v1","allies":[],"taskProgressEligible":false})"))
            << me;
        EXPECT_TRUE(memory.tracks.empty() && memory.scope_key.empty()) << me;
    }
}

TEST(ScreenHeroes, AreCountedOnceEach) {
    Json frame = minimap_frame("f1", 10'000, {});
    EXPECT_EQ(summarize_screen_heroes(frame, {"f1", 10'000, 1200}, 10'000), Json());
    // Anchors less than 12 pixels from one already counted are the same hero: 111.9 falls to the
    // one at 100, while 112 is just far enough and counts. Of the enemies, one is too uncertain,
    // one lies off the screen and one is of another frame.
    frame.set("hero_health_estimates", parsed(R"([{"team":"ally","confidence":0.8,"screen_anchor":[100,100]},
        {"team":"ally","confidence":0.9,"screen_anchor":[111.9,100]},{"team":"ally","confidence":0.9,"screen_anchor":[112,100]},
        {"team":"enemy","confidence":0.9,"screen_anchor":[300,100]},{"team":"enemy","confidence":0.79,"screen_anchor":[400,100]},
        {"team":"enemy","confidence":0.9,"screen_anchor":[-1,100]},{"team":"other","confidence":0.9,"screen_anchor":[500,100]},
        {"team":"enemy","confidence":0.9,"screen_anchor":[600,100],"sourceFrameId":"f0"}])"));
    const Json heroes = summarize_screen_heroes(frame, {"f1", 10'000, 1200}, 10'000);
    EXPECT_EQ(heroes["allyDetected"], Json(2));
    EXPECT_EQ(heroes["enemyDetected"], Json(1));
}

TEST_F(StatusPresence, StandsBeforeTheIconsOfItsOwnFrame) {
    Json frame = minimap_frame("f1", 10'000, Json::array({ally("Garen", 100), ally("Lux", 150)}));
    EXPECT_EQ(frame_positions(frame).size(), 2u);
    Json presence = look(frame);
    presence.set("positions", Json::array({ally("Garen", 100)}));
    frame.set("statusPresence", presence);
    EXPECT_EQ(frame_positions(frame).size(), 1u);
    // A millisecond's difference makes it the presence of another frame, so the two icons count
    // again.
    presence.set("observedAtMs", 9'999);
    frame.set("statusPresence", presence);
    EXPECT_EQ(frame_positions(frame).size(), 2u);
}

TEST_F(StatusPresence, BoundsHowFarAHiddenAllyIs) {
    meet();
    Json frame = minimap_frame("f2", 10'250, Json::array({ally("Lux", 109)}));
    frame.set("statusPresence", look(frame));
    const Json& garen = frame["statusPresence"]["allies"][0];
    // The point is 1000 units from the middle of the estimate. He may be on its far side, so the
    // bound is 1000 plus the radius.
    const MapPoint at{*garen["x"].as_f64(), *garen["y"].as_f64() - 1000};
    EXPECT_NEAR(*estimated_ally_distance_bound(frame, "garen", at), 1000 + *garen["radius"].as_f64(), 0.01);
    // Lux has an icon of her own and so no estimate to bound.
    EXPECT_EQ(estimated_ally_distance_bound(frame, "lux", at), std::nullopt);

    constexpr double anywhere = std::numeric_limits<double>::infinity();
    EXPECT_EQ(estimated_position_radius(parsed(R"({"positionRadius":5})")), 0);
    // A radius counts only for an estimated place. If it is missing or negative there, it becomes
    // infinite, so that nobody is taken to be near by mistake.
    EXPECT_EQ(estimated_position_radius(parsed(R"({"estimated":true,"positionRadius":5})")), 5);
    EXPECT_EQ(estimated_position_radius(parsed(R"({"estimated":true,"positionRadius":-1})")), anywhere);
    EXPECT_EQ(estimated_position_radius(parsed(R"({"estimated":true})")), anywhere);
}

}
}
