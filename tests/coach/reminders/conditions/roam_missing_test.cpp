/*
 * Checks the score that tells how likely a missing enemy is on his way to the player. The fixture
 * puts together a battlefield from the points and lists that a test has set, and judges the enemy
 * top laner on it. Changes to these members stay for the later calls of the same test.
 */
#include "coach/reminders/conditions/roam_missing.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

// An enemy top laner of whom nothing special is known, 1,600 from his lane and 3,000 from the player
struct MissingRoamers : testing::Test {
    // About 8.7 seconds, for 3,000 units at a speed of 345.
    static constexpr double walk = 3000.0 / 345;

    WatchedMatch match;
    MapPoint self{2800, 6000}, last{2800, 9000};
    Json allies = Json::array(), enemies = Json::array();

    MissingRoamers() { match.player(5).set("championName", "Nobody"); }

    static Json person(std::size_t index, MapPoint at) {
        return Json::object({{"index", index},
                             {"key", "nobody"},
                             {"speed", 345},
                             {"sighted", Json::object({{"ageS", 1.0}, {"x", at.x}, {"y", at.y}})}});
    }

    // An ally carries a seen spot and no sighting, the other way round from an enemy, who has just
    // a sighting.
    static Json ally(std::size_t index, MapPoint at) {
        return Json::object({{"index", index},
                             {"key", "nobody"},
                             {"speed", 345},
                             {"spot", Json::object({{"state", "seen"}, {"ageS", 1.0}, {"x", at.x}, {"y", at.y}})},
                             {"sighted", Json()}});
    }

    // The slack is how much longer he needs to the player than he has been away.
    std::string judge(double slack, bool left_companion = true) {
        match.readings = Json::object(
            {{"selfCurrentPosition", Json::object({{"x", self.x}, {"y", self.y}, {"ageSec", 0.0}})},
             {"battlefield",
              Json::object(
                  {{"gameTime", match.game_time}, {"team", "ORDER"}, {"enemies", enemies}, {"allies", allies}})}});
        return match.ask([&](const ConditionContext& context) {
            const RoamScene scene(context);
            const Json away = person(5, last);
            const Roamer roamer{.position = "TOP", .player = context.pass.match.players[5], .person = away};
            // A slack of 2 means he has been away for 6.7 seconds and needs 2 more; with -3 he has
            // had 11.7 seconds and could have arrived long ago.
            const auto decision = roam_missing_decision(
                {.roamer = roamer, .last = last, .missing_for = walk - slack, .left_companion = left_companion}, scene);
            // Written as text so that an unknown decision can't be mistaken for a score of 0.
            return decision.is_known ? std::to_string(decision.score) : "unknown";
        });
    }
};

TEST_F(MissingRoamers, AreWeighedByWhatSpeaksForThem) {
    // A small slack scores highest. Being overdue costs one point, while 5.1 seconds still to walk
    // rule him out altogether.
    EXPECT_EQ(judge(2), "5") << "the player walks to where he was, and he could be here soon";
    EXPECT_EQ(judge(-3), "4") << "he would have come by now";
    EXPECT_EQ(judge(5.1), "0") << "he can't be here yet";
    EXPECT_EQ(judge(2, false), "0") << "nothing speaks for it";
    // One level more adds one point; it is taken back below so that the river is weighed by
    // itself.
    match.player(5).set("level", 9);
    EXPECT_EQ(judge(2), "6");
    match.player(5).set("level", 8);
    // The points are 2,598 and 1,500 apart on the two axes, which makes 3,000 again, so the
    // walking time still fits.
    self = {5698, 8500};
    last = {3100, 7000};
    EXPECT_EQ(judge(2), "6") << "in the river";
    match.snapshot.erase("events");
    EXPECT_EQ(judge(2), "unknown") << "a turret could protect him";
}

TEST_F(MissingRoamers, DontComeWhereTheyWouldLose) {
    // Two allies stand 500 units from the player, which makes three against the roamer and one
    // helper.
    allies = Json::array({ally(1, {2800, 6500}), ally(3, {2800, 6500})});
    enemies = Json::array({person(6, {2800, 6500})});
    EXPECT_EQ(judge(2), "0");
    allies = Json::array();
    self = {1300, 4300};
    EXPECT_EQ(judge(2), "0") << "at home";
}

}
}
