/*
 * Checks when a lane is offered to the jungler as a window and what is reported with it. Each look
 * hands the current JSON and clock to choose_lane_window, along with memories that outlive the
 * call, so the spacing of the looks matters as much as what they show. Unless an ally is in
 * trouble, an opening has to last five seconds, which is why tests look once just to start the
 * clock. The last test covers the choice of the lane to look at.
 */
#include "coach/jungle/lane_windows.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// ORDER's jungler between his camps and the river, near the top lane
struct Map {
    Json champions = parsed(R"({"ally": {"TOP": {"champion": "Garen", "healthPct": 0.8},
                                         "ADC": {"champion": "Jinx", "healthPct": 0.8},
                                         "SUPPORT": {"champion": "Braum", "healthPct": 0.8}},
                                "enemy": {"TOP": {"champion": "Darius"}, "JUNGLE": {"champion": "Zac"}}})");
    // Vi's icon is item 0, so the first one a test adds with see() is item 1; the tests edit icons
    // by these positions.
    Json visual = parsed(R"({"minimap_positions": [
        {"team": "ally", "champion": "Vi", "confidence": 0.9, "game_coord": {"x": 4000, "y": 8000}}]})");
    Json live_context;
    std::string_view team = "ORDER", camera;
    // Carries sightings, earlier health and camera times from one look to the next; a new Map
    // starts with none.
    LaneWindowMemories memories;
    std::uint64_t now = 1'000'000;

    Json& see(std::string_view side, std::string_view champion, std::string_view lane, double progress) {
        return visual.member("minimap_positions")
            .push(Json::object({{"team", side},
                                {"champion", champion},
                                {"lane_region", lane},
                                {"confidence", 0.9},
                                {"progress", progress}}));
    }
    void set_health(std::string_view role, double health) {
        champions.member("ally").member(role).set("healthPct", health);
    }
    // Moves the clock before it looks, so after_ms is the time since the previous look. The player
    // is passed as "vi" while his icon says "Vi": the case of a name must not matter.
    std::optional<LaneWindowRecord> choose(std::uint64_t after_ms = 0) {
        now += after_ms;
        return choose_lane_window(memories, {visual, champions, live_context, {team, "vi"}, camera, now});
    }
};

TEST(LaneWindows, AnAllyInTroubleCountsAtOnceAndAnythingElseMustLast) {
    Map map;
    map.set_health("TOP", 0.66);
    // No window yet, but this look leaves the health of 0.66 in the memories. Without it the fall
    // to 0.41 three seconds later couldn't be reported as a drop of 0.25.
    EXPECT_FALSE(map.choose());
    map.see("enemy", "Darius", "top", 0.4);
    map.set_health("TOP", 0.41);
    const auto window = map.choose(3000);
    ASSERT_TRUE(window);
    EXPECT_EQ(window->lane, "top");
    EXPECT_EQ(window->kind, "enemy_over_river_window");
    EXPECT_EQ(window->source, "ostrel_self_minimap_strong_coord");
    ASSERT_TRUE(window->ally_alert);
    EXPECT_NEAR(window->ally_alert->drop_pct, 0.25, 1e-9);
    EXPECT_FALSE(window->ally_alert->strong);
    EXPECT_EQ(window->ally_alert->source, "recent_health_drop");

    Map steady;
    steady.see("enemy", "Darius", "top", 0.4);
    EXPECT_FALSE(steady.choose());
    EXPECT_FALSE(steady.choose(4999));
    ASSERT_TRUE(steady.choose(1));
    EXPECT_FALSE(steady.choose()->ally_alert);
}

TEST(LaneWindows, AWindowMayFlickerButNotForLong) {
    Map map;
    map.see("enemy", "Darius", "top", 0.4);
    const Json seen = map.visual;
    const auto hide = [&] { map.visual.member("minimap_positions").item(1).set("team", "neutral"); };
    // Seen at 0, missed at 4000 and seen again at 5000, the window keeps its age from the first
    // sighting. The next miss comes 4501 ms after the last sighting, which is too long, so the
    // wait starts over.
    map.choose();
    hide();
    map.choose(4000);
    map.visual = seen;
    EXPECT_EQ(map.choose(1000)->age_ms, 5000u);
    hide();
    map.choose(4501);
    map.visual = seen;
    EXPECT_FALSE(map.choose(1000));
}

TEST(LaneWindows, TheCameraCountsForFifteenSeconds) {
    Map map;
    map.see("enemy", "Darius", "top", 0.4);
    map.choose();
    map.camera = "top";
    EXPECT_TRUE(map.choose(5000)->camera_on_lane);
    map.camera = "";
    // Three steps bring the time since the camera was on the lane to 12 seconds; the next one
    // makes it 15, which no longer counts.
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(map.choose(4000)->camera_recently_on_lane);
    EXPECT_FALSE(map.choose(3000)->camera_recently_on_lane);
    map.camera = "top";
    map.choose();
    map.camera = "";
    // Forgetting works at once, though the camera was on the lane at this very time of the clock.
    forget_camera(map.memories, "top");
    EXPECT_FALSE(map.choose()->camera_recently_on_lane);
    // The window is 50 seconds old by then and ranks 20 above its score. Thirty seconds without a
    // look don't end it, because no look has missed the enemy.
    EXPECT_NEAR(map.choose(30'000)->rank - map.choose()->score, 20, 1e-9);
}

TEST(LaneWindows, OnlyThoseWhoPlayTheLaneCount) {
    struct Case {
        const char* name;
        void (*prepare)(Map&);
        bool is_window;
    };
    // Item 1 is Darius and item 0 is Vi. Missing data is treated more kindly than bad data: a
    // confidence of 0.54 is refused but none at all is accepted, and a champion outside the roster
    // is refused but an empty roster lets Darius count.
    const Case cases[] = {
        {"the opponent", [](Map&) {}, true},
        {"in his own half", [](Map& m) { m.visual.member("minimap_positions").item(1).set("progress", 0.6); }, false},
        {"doubtful", [](Map& m) { m.visual.member("minimap_positions").item(1).set("confidence", 0.54); }, false},
        {"nobody says how sure", [](Map& m) { m.visual.member("minimap_positions").item(1).erase("confidence"); },
         true},
        {"the jungler", [](Map& m) { m.visual.member("minimap_positions").item(1).set("champion", "Zac"); }, false},
        {"a stranger", [](Map& m) { m.visual.member("minimap_positions").item(1).set("champion", "Ahri"); }, false},
        {"nobody knows who plays there", [](Map& m) { m.champions.set("enemy", Json::object()); }, true},
        {"the player is far away",
         [](Map& m) {
             m.visual.member("minimap_positions").item(0).set("game_coord", parsed(R"({"x": 9000, "y": 2000})"));
         },
         false},
        {"others say that he is near",
         [](Map& m) {
             // Once Vi's icon is no longer an ally's, his position has to come from the camp in
             // the live context.
             m.visual.member("minimap_positions").item(0).set("team", "neutral");
             m.live_context = parsed(R"({"selfPosition": {"camp": "gromp"}})");
         },
         true},
    };
    for (const Case& c : cases) {
        Map map;
        map.see("enemy", "Darius", "top", 0.4);
        c.prepare(map);
        map.choose();
        // Six seconds are past the wait of five, so a row without a window owes that to its own
        // change.
        EXPECT_EQ(map.choose(6000).has_value(), c.is_window) << c.name;
    }
}

TEST(LaneWindows, AnAllyWhoPressesWhereTheirJunglerIsExpected) {
    Map map;
    map.see("ally", "Garen", "top", 0.57).set("game_coord", parsed(R"({"x": 6500, "y": 12000})"));
    map.champions.set("enemyJungleTrackingState",
                      parsed(R"({"currentHypothesis": {"projectedSide": "upper", "confidence": 0.72}})"));
    map.choose();
    const auto window = map.choose(6000);
    ASSERT_TRUE(window);
    EXPECT_EQ(window->kind, "ally_pressing_countergank_window");
    EXPECT_EQ(river_presence_evidence_json(*window)["top"]["ally_position"].as_text(), "over_river");
    // Garen still presses and the window has lasted, but it goes at the next look once their
    // jungler is expected on the other side.
    map.champions.member("enemyJungleTrackingState")
        .set("currentHypothesis", parsed(R"({"projectedSide": "lower", "confidence": 0.72})"));
    EXPECT_FALSE(map.choose());
}

TEST(LaneWindows, OfTwoInTroubleTheWorseOneCounts) {
    Map map;
    map.see("enemy", "Darius", "bot", 0.4);
    // Emptied so that Darius, who is listed for top, can count as an opponent at bot.
    map.champions.set("enemy", Json::object());
    map.visual.member("minimap_positions").item(0).set("game_coord", parsed(R"({"x": 8366, "y": 2585})"));
    map.set_health("ADC", 0.4);
    map.set_health("SUPPORT", 0.4);
    // At equal health the ADC is named. The alert also makes this very first look enough.
    EXPECT_EQ(map.choose()->ally_alert->role, "ADC");
    map.set_health("SUPPORT", 0.3);
    const auto alert = map.choose(6000)->ally_alert;
    EXPECT_EQ(alert->role, "SUPPORT");
    EXPECT_EQ(alert->source, "low_health") << "the drop is older than five seconds";
    EXPECT_TRUE(alert->strong);
    EXPECT_EQ(low_hp_rescue_window_json(*alert, "")["strong_proximity_source"].as_text(), "unavailable");
}

TEST(LaneWindows, TheLaneToLookAtIsToldOrThatOfTheWindow) {
    LaneWindowRecord window;
    window.lane = "bot";
    struct Case {
        const char *told, *lane;
    };
    // The map signal's gankLane wins over the plain lane. On the minimap a lane counts by the
    // wording of its enemy fields: "past the river" isn't recognised, so the window's own lane
    // stands.
    const Case cases[] = {
        {"{}", "bot"},
        {R"({"mapSignal": {"gankLane": "Middle"}, "lane": "top"})", "mid"},
        {R"({"minimap": {"bot": {}, "top": {"enemyPosition": "ENEMY_PUSHED"}}})", "top"},
        {R"({"minimap": {"mid": {"enemy_depth": "压线"}}})", "mid"},
        {R"({"minimap": {"mid": {"enemy_depth": "past the river"}}})", "bot"},
    };
    for (const Case& c : cases) EXPECT_EQ(jungle_target_lane(parsed(c.told), window), c.lane) << c.told;
    // Nothing told and a window without a lane give an empty answer, not some default lane.
    EXPECT_EQ(jungle_target_lane({}, {}), "");
}

}
}
