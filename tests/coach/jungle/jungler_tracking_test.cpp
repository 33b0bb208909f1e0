/*
 * Feeds the enemy jungler tracker one tick at a time and checks where it believes he is. Each
 * update reads reports and his creep score, adds to the sightings, transitions and recalibrations
 * in the state, and returns a record whose hypothesis has a side, a confidence and a status.
 * Recent sightings come first, then what his creeps or the camps suggest, and the opening side is
 * the weakest hint. Since the state lives on in the Tracker, tests with steps depend on their
 * order.
 */
#include "coach/jungle/jungler_tracking.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// Tests change creeps and jungler between ticks, as the live scoreboard would.
struct Tracker {
    EnemyJungleTrackingState state;
    std::string_view team = "ORDER";
    std::string_view jungler = "LeeSin";
    int creeps = 40;

    Json at(double game_time, std::string_view told = "{}") {
        const Json champions = parsed(fmt::format(
            R"({{"enemy": {{"JUNGLE": {{"champion": "{}", "creepScore": {}, "level": 6}}}}}})", jungler, creeps));
        return update_enemy_jungle_tracking(state, {game_time, 1'000'000, team, champions, parsed(told)});
    }
    // Also advances the tracker, so asking twice is two updates.
    std::string expects(double game_time, std::string_view told = "{}") {
        const Json record = at(game_time, told);
        const Json& hypothesis = record["currentHypothesis"];
        return fmt::format("{} {} {}", hypothesis["projectedSide"].as_text().value(),
                           hypothesis["confidence"].as_f64().value(), hypothesis["status"].as_text().value());
    }
};

constexpr const char* unknown = "unknown 0 insufficient_tracking_evidence";

TEST(EnemyJungleTracking, ASightingHoldsForAWhileAndThenHisCreepsTell) {
    Tracker tracker;
    EXPECT_EQ(tracker.expects(200), unknown);
    // Sides are reported as lanes but recorded as halves of the map: top becomes upper.
    constexpr const char* seen = R"({"enemyJunglerLastSeen": {"side": "top", "gameTime": 300}})";
    EXPECT_EQ(tracker.expects(300, seen), "upper 0.72 recently_seen");
    // After 45 seconds the sighting still holds; at 350 it no longer does.
    EXPECT_EQ(tracker.expects(345), "upper 0.72 recently_seen");
    tracker.creeps = 47;
    EXPECT_EQ(tracker.expects(350), unknown);
    tracker.creeps = 48;
    // Eight creeps gained since the sighting are enough to assume that he crossed to the other
    // side, from upper to lower. Seven, one line earlier, were not.
    EXPECT_EQ(tracker.expects(350), "lower 0.56 projected_after_cs_delta");
    // The opening side doesn't replace the stronger projection.
    EXPECT_EQ(tracker.expects(350, R"({"runtimeEvidence": {"openingSide": "bot"}})"),
              "lower 0.56 projected_after_cs_delta");
    tracker.jungler = "Vi";
    // A different champion makes the old sightings worthless, so they are dropped and only the
    // opening side is left.
    EXPECT_EQ(tracker.expects(351, R"({"openingSide": "bot"})"), "lower 0.44 route_prior");
    EXPECT_TRUE(tracker.state.sightings.empty());
}

TEST(EnemyJungleTracking, CampsTellBySideAndTeamUntilHeIsSeenElsewhere) {
    struct Case {
        // The last two are the expected beginnings for a player on each team.
        const char *name, *told, *order, *chaos;
    };
    // The camps are the player's own, so the same camp lies in opposite halves for the two teams,
    // unless the report names a side. A key called "stolen" proves nothing when its value is
    // false, and neither does a plain number.
    const Case cases[] = {
        {"own red", R"({"campRespawnState": {"red_buff": "stolen"}})", "lower 0.78", "upper 0.78"},
        {"own wolves", R"({"campRespawnState": {"wolves": "empty"}})", "upper 0.78", "lower 0.78"},
        {"a side that is told", R"({"campRespawnState": {"red_buff": "stolen", "side": "upper"}})", "upper 0.78",
         "upper 0.78"},
        {"in Chinese", R"({"jungleRuntimeEvidence": {"campTimerState": "石甲虫被偷"}})", "lower 0.78", "upper 0.78"},
        {"nothing is stolen", R"({"campRespawnState": {"red_buff": {"stolen": false, "empty": null}}})", "unknown 0",
         "unknown 0"},
        {"nothing unusual", R"({"campRespawnState": {"red_buff": 90}})", "unknown 0", "unknown 0"},
    };
    // Each check starts with a new tracker, so no row leaks into the next.
    for (const Case& c : cases) {
        EXPECT_THAT(Tracker().expects(300, c.told), testing::StartsWith(c.order)) << c.name;
        EXPECT_THAT(Tracker{.team = "CHAOS"}.expects(300, c.told), testing::StartsWith(c.chaos)) << c.name;
    }

    Tracker tracker;
    tracker.at(300, cases[0].told);
    // Camp evidence outlasts a sighting: it still holds after 100 seconds, until he is seen
    // elsewhere.
    EXPECT_EQ(tracker.expects(400), "lower 0.78 route_recalibrated_from_camp_state");
    EXPECT_EQ(tracker.expects(410, R"({"enemyJunglerSide": "top"})"), "upper 0.72 recently_seen");
}

TEST(EnemyJungleTracking, OneReportIsOneSightingOfTheTimeWhenItCame) {
    Tracker tracker;
    for (int age = 0; age <= 9000; age += 1000) {
        // The same cached report comes back with a growing age while the game clock moves on
        // equally. Clock minus age stays at about 600, and the extra 40 ms must not make it look
        // like another sighting.
        const Json record = tracker.at(600 + age / 1000.0, fmt::format(R"({{"enemyJunglerLastSeen": {{"side": "bot"}},
                                                        "updatedAtUnixMs": 5000, "cacheAgeMs": {}}})",
                                                                       age + 40));
        // His creeps grow as well, which must not turn the old report into a new one.
        tracker.creeps += 4;
        ASSERT_EQ(record["sightings"].size(), 1u) << age;
        EXPECT_EQ(record["sightings"][0]["endTime"].as_f64(), 600);
    }
    // The place is unchanged, but the new update time makes it a second sighting.
    tracker.at(620, R"({"enemyJunglerLastSeen": {"side": "bot"}, "updatedAtUnixMs": 25000, "cacheAgeMs": 10})");
    EXPECT_EQ(tracker.state.sightings.size(), 2u);

    Tracker dated;
    dated.at(600, R"({"enemyJunglerLastSeen": {"side": "bot", "seconds": 9000, "secondsAgo": 20}})");
    // secondsAgo decides: 600 - 20 = 580. The large "seconds" value is not used.
    EXPECT_EQ(dated.state.sightings.at(0).game_time, 580);
}

TEST(EnemyJungleTracking, SightingsAreNumberedOnAndLinkedByWhatHeGained) {
    Tracker tracker;
    // Ten sightings make nine transitions. The state keeps the last eight of each, but the numbers
    // count on, so the last are 10 and 9.
    for (int i = 0; i < 10; ++i) {
        tracker.at(100 + 10 * i,
                   fmt::format(R"({{"enemyJunglerLastSeen": {{"side": "{}", "gameTime": {}, "cs": {}}}}})",
                               i % 2 ? "top" : "bot", 100 + 10 * i, 30 + 11 * i));
    }
    const Json record = tracker.at(200);
    EXPECT_EQ(record["sightings"].size(), 8u);
    EXPECT_EQ(record["sightings"][7]["id"].as_text(), "enemy_jungle_sighting_10");
    const Json& last = record["transitions"][7];
    EXPECT_EQ(last["id"].as_text(), "enemy_jungle_transition_9");
    EXPECT_EQ(last["fromWindowId"].as_text(), "enemy_jungle_sighting_9");
    EXPECT_EQ(last["to_window_id"].as_text(), "enemy_jungle_sighting_10");
    // He gained 11 creeps: two camps of 4, with 3 left over. A remainder hints at lane creeps in
    // the count.
    EXPECT_EQ(last["estimatedCampDelta"].as_i64(), 2);
    EXPECT_EQ(last["csRemainder"].as_i64(), 3);
    EXPECT_EQ(last["laneCsContaminationRisk"].as_bool(), true);

    // A score of 5 after 129 can't be his progress, so the sighting is not linked to the last one.
    tracker.at(210, R"({"enemyJunglerLastSeen": {"side": "mid", "gameTime": 210, "cs": 5}})");
    EXPECT_EQ(tracker.state.transitions.size(), 8u) << "creeps don't fall";
    EXPECT_EQ(tracker.state.transitions.back()["id"].as_text(), "enemy_jungle_transition_9");
}

TEST(EnemyJungleTracking, WhereHeIsSaidToBe) {
    struct Case {
        const char *report, *side, *anchor;
    };
    // Reports may be plain text, lanes, nested objects or world coordinates. If several camps are
    // named, the first gives the anchor.
    const Case cases[] = {
        {R"("near the dragon")", "lower", "dragon"},
        {R"({"lane": "Bottom"})", "lower", "botGank"},
        {R"({"raw": {"lastSeen": {"side": "river"}}})", "mid", ""},
        {R"({"x": 3000, "y": 9000, "coordinateSpace": "riot_world_0_14820_bottom_left"})", "upper", "upperScuttle"},
        {R"({"position": {"x": 9000, "y": 3000, "coordinateSpace": "riot_world_0_14820_bottom_left"}})", "lower",
         "lowerScuttle"},
        {R"({"camp": "gromp", "then": "red_buff", "side": "top"})", "upper", "gromp"},
    };
    for (const Case& c : cases) {
        Tracker tracker;
        const Json record = tracker.at(600, fmt::format(R"({{"enemyJunglerLastSeen": {}}})", c.report));
        EXPECT_EQ(record["sightings"][0]["zoneSide"].as_text(), c.side) << c.report;
        // An empty anchor in the table stands for midGank.
        EXPECT_EQ(record["sightings"][0]["anchorHint"].as_text(), *c.anchor ? c.anchor : "midGank") << c.report;
    }
}

// The side and the stolen camp are perfectly readable, but the oversized note discards each report
// as a whole.
TEST(EnemyJungleTracking, EndlessReportsAreIgnored) {
    Tracker tracker;
    const std::string noise(5000, 'x');
    tracker.at(600, fmt::format(R"({{"enemyJunglerLastSeen": {{"side": "top", "note": "{0}"}},
                                     "campRespawnState": {{"red_buff": "stolen", "note": "{0}"}}}})",
                                noise));
    EXPECT_TRUE(tracker.state.sightings.empty());
    EXPECT_TRUE(tracker.state.recalibrations.empty());
}

TEST(EnemyJungleTracking, LanesKnowWhetherHeIsNear) {
    const Json document = Json::object(
        {{"enemyJungleTrackingState", Tracker().at(600.06, R"({"enemyJunglerLastSeen": {"side": "bot"}})")}});
    EXPECT_EQ(enemy_jungler_lane_relation(document, "bot"), "same_side");
    EXPECT_EQ(enemy_jungler_lane_relation(document, "mid"), "mid_adjacent");
    EXPECT_EQ(enemy_jungler_lane_relation(document, "top"), "opposite_side");
    // Rounding to 600.1 would put the record after the tick it was made in.
    EXPECT_LE(document["enemyJungleTrackingState"]["gameTime"].as_f64(), 600.06) << "else it is taken for later";
    const Json doubtful = Json::object({{"enemyJungleTrackingState", Tracker().at(600, R"({"openingSide": "bot"})")}});
    // The opening side alone gives too little confidence to relate him to a lane.
    EXPECT_EQ(enemy_jungler_lane_relation(doubtful, "bot"), "");
}

}
}
