/*
 * Checks the answers about the enemy jungler, the lanes, travel times and the player's own health
 * by building a match by hand and putting JSON conditions to it. A test writes the readings,
 * snapshot or cycles it needs and then asks; the answer is worked out from what stands in the
 * match at that moment, so a later question sees the changes made before it. The expectations keep
 * "no" apart from "unknown", which stands where something needed is missing, too old or doesn't
 * apply. Many numbers sit exactly on a limit and are then moved just past it.
 */
#include "coach/reminders/conditions/jungle_conditions.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

struct JungleConditions : testing::Test {
    WatchedMatch match;
    LifeHistory history;

    // Parses the condition anew for each question and runs it inside match.ask, which supplies the
    // context. The aim is passed on because it can change the answer, as the escort question below
    // shows.
    ConditionAnswer answer(std::string_view condition, RuleAim aim = RuleAim::any) {
        return match.ask(
            [&](const ConditionContext& context) { return state_asked_for(parsed(condition), context, history, aim); });
    }
    Truth truth(std::string_view condition) { return answer(condition).truth; }
    // Replaces the whole reading: a field left out of the new text is gone, as MID is in the
    // second set of allies.
    void know(std::string_view reading, std::string_view value) { match.readings.set(reading, parsed(value)); }
};

TEST_F(JungleConditions, HearOnlyTheJunglersCalls) {
    const char* gank = R"({"kind":"jungle_call","call":"gank","lane":"any","objective":"any"})";
    know("callEvent", R"({"call": "gank", "lane": "top", "objective": null, "eventId": "7"})");
    EXPECT_EQ(truth(gank), Truth::unknown);
    // The call stays as it was; the role alone turns unknown into yes.
    match.role = "JUNGLE";
    EXPECT_EQ(truth(gank), Truth::yes);
    EXPECT_EQ(answer(gank).facts["eventId"], Json("7"));
    EXPECT_EQ(truth(R"({"kind":"jungle_call","call":"gank","lane":"bot","objective":"any"})"), Truth::no);
}

TEST_F(JungleConditions, TellWhetherTheEnemyJunglerWasSeen) {
    const char *seen = R"({"kind":"enemy_jungler_seen","area":"any","withinSeconds":30})",
               *mine = R"({"kind":"enemy_jungler_seen","area":"my_side","withinSeconds":30})";
    EXPECT_EQ(truth(seen), Truth::unknown);
    // At 600 seconds a sighting at 580 is 20 seconds old. When any area is asked for, the id comes
    // from seenSequence (3) and not from the upper area's own count (2).
    know("enemyJungler", R"({"last": {"gameTime": 580, "side": "upper", "x": 7070, "y": 10770}, "seenSequence": 3,
        "areas": {"upper": {"gameTime": 580, "side": "upper"}}, "areaSequences": {"upper": 2}})");
    const ConditionAnswer found = answer(seen);
    EXPECT_EQ(found.truth, Truth::yes);
    EXPECT_EQ(
        found.facts.to_text(),
        R"({"area":"upper","place":"their_red_buff","seen_ago":20.0,"sighting_game_time":580.0,"sighting_id":3})");
    // 611 - 580 = 31, one second more than the 30 asked for.
    match.game_time = 611;
    EXPECT_EQ(truth(seen), Truth::no);
    EXPECT_EQ(truth(mine), Truth::unknown) << "the middle has no side";
    // A top laner's side is the upper one, whose own sighting is 31 seconds old too.
    match.role = "TOP";
    EXPECT_EQ(truth(mine), Truth::no);
    match.role = "ADC";
    EXPECT_EQ(truth(mine), Truth::unknown) << "he wasn't seen there at all";

    const char* elsewhere = R"({"kind":"enemy_jungler_seen","area":"other_side","withinSeconds":40})";
    know("selfPosition", R"({"x": 13000, "y": 2000})");
    // There is no "last" now, so the answer has to come from the area's sighting, which is one
    // second old at 611.
    know("enemyJungler", R"({"areas": {"upper": {"gameTime": 610, "side": "upper", "x": 4000, "y": 12000}},
                             "areaSequences": {"upper": 3}})");
    EXPECT_EQ(truth(elsewhere), Truth::yes);
    know("selfPosition", R"({"x": 8000, "y": 7000})");
    EXPECT_EQ(truth(elsewhere), Truth::no) << "across the middle he is here in a moment";
}

TEST_F(JungleConditions, TellHowLongHeHasntBeen) {
    const char* unseen = R"({"kind":"enemy_jungler_unseen","seconds":100})";
    // He was last seen at 60 but revived at 100, and the count starts from the later one: 200 -
    // 100 = 100, which just meets the 100 asked for.
    know("enemyJungler", R"({"dead": false, "observationCurrent": true, "last": {"gameTime": 60}, "revivedAt": 100})");
    match.game_time = 80;
    EXPECT_EQ(truth(unseen), Truth::no) << "nobody is out yet";
    match.game_time = 200;
    EXPECT_EQ(answer(unseen).facts["unseen_sec"], Json(100.0));
    EXPECT_EQ(truth(unseen), Truth::yes);
    match.game_time = 231;
    // 131 seconds are more than the condition asks for, yet under the escort aim the answer is no.
    EXPECT_EQ(answer(unseen, RuleAim::escort).truth, Truth::no);
    // Without a current observation, not seeing him proves nothing, however long it lasts.
    match.readings.member("enemyJungler").set("observationCurrent", false);
    EXPECT_EQ(truth(unseen), Truth::unknown);
}

TEST_F(JungleConditions, ReckonWhoReachesWhat) {
    match.snapshot.member("activePlayer").set("championStats", parsed(R"({"moveSpeed": 345})"));
    const char* travel = R"({"kind":"self_travel","target":"dragon","seconds":20})";
    EXPECT_EQ(truth(travel), Truth::unknown);
    // Twenty seconds at speed 345 make a way of 6900 units. A travel time equal to the limit still
    // passes.
    know("selfCurrentPosition", R"({"x": 9945, "y": 10312, "ageSec": 1})");
    EXPECT_NEAR(answer(travel).facts["travel_sec"].as_f64().value(), 20, 1e-9);
    EXPECT_EQ(truth(travel), Truth::yes);
    match.snapshot.member("activePlayer").member("championStats").set("moveSpeed", 690);
    // Speed counts up to 450 here: 6900 / 450 is about 15.3 seconds, where 690 would have given
    // 10.
    EXPECT_NEAR(answer(travel).facts["travel_sec"].as_f64().value(), 20 * 345 / 450.0, 1e-9) << "no haste lasts";
    // One second of age was fine, three are too many for a current position.
    know("selfCurrentPosition", R"({"x": 9945, "y": 10312, "ageSec": 3})");
    EXPECT_EQ(truth(travel), Truth::unknown);

    // Seen at 597, he is 3 seconds old at 600: a maxAge of 3 still admits him, 2 doesn't.
    know("enemyJungler", R"({"last": {"gameTime": 597, "x": 9945, "y": 4812}})");
    EXPECT_EQ(answer(R"({"kind":"enemy_jungler_reach","target":"dragon","seconds":5,"maxAge":3})").facts["reach_sec"],
              Json(0.0));
    EXPECT_EQ(truth(R"({"kind":"enemy_jungler_reach","target":"dragon","seconds":5,"maxAge":2})"), Truth::unknown);
}

TEST_F(JungleConditions, WatchTheLanes) {
    const char* any = R"({"kind":"ally_lane_state","position":"any","metric":"health","value":40})";
    // TOP has the lowest health, but its entry has expired: 1000000 is already too late, 1000001
    // is not. Of the others, 39 is below 40 and 40 isn't, so mid alone matches.
    know("allies", R"({"TOP": {"expiresAtMs": 1000000, "health": 10}, "MID": {"expiresAtMs": 1000001, "health": 39},
                       "ADC": {"expiresAtMs": 1000001, "health": 40}})");
    EXPECT_EQ(answer(any).facts.to_text(), R"({"_matched_lanes":["mid"],"ally_hp":39,"lane":"mid","position":"MID"})");
    EXPECT_EQ(truth(R"({"kind":"ally_lane_state","position":"ADC","metric":"health","value":40})"), Truth::no);
    EXPECT_EQ(truth(R"({"kind":"ally_lane_state","position":"TOP","metric":"health","value":40})"), Truth::unknown);

    know("allies", R"({"TOP": {"expiresAtMs": 1000001, "health": 50}, "ADC": {"expiresAtMs": 1000001, "health": 40},
                       "SUPPORT": {"expiresAtMs": 1000001, "health": 90}})");
    EXPECT_EQ(truth(any), Truth::no) << "he is in the middle himself";

    const char* over = R"({"kind":"lane_over_river","side":"enemy","lane":"any","holdSeconds":5,"selfNearby":true})";
    // Top is over the river without the player near it, so mid has to answer: 600 - 595 = 5
    // seconds, exactly holdSeconds. From 595.1 it has held for 4.9 and no longer counts.
    know("laneCrossings", R"({"enemy": {
        "top": {"over": true, "expiresAtMs": 1000001, "selfNearby": false, "sinceGameTime": 500, "observedGameTime": 600},
        "mid": {"over": true, "expiresAtMs": 1000001, "selfNearby": true, "sinceGameTime": 595, "observedGameTime": 600}}})");
    EXPECT_EQ(answer(over).facts["lane"], Json("mid"));
    match.readings.member("laneCrossings").member("enemy").member("mid").set("sinceGameTime", 595.1);
    EXPECT_EQ(truth(over), Truth::unknown) << "nothing is known of the bot lane";
}

TEST_F(JungleConditions, ArriveBeforeAMonster) {
    match.snapshot.member("activePlayer").set("championStats", parsed(R"({"moveSpeed": 345})"));
    know("selfCurrentPosition", R"({"x": 9945, "y": 10312, "ageSec": 0})");
    // The way takes 20 seconds and the spawn is 23 away, which leaves 3 to spare. At 622.9 there
    // are 2.9 left, and that is too few.
    match.cycles = parsed(R"({"gameId": "7001", "available": true, "observedGameTime": 600.0, "observedAtMs": 1000000,
                              "cycles": [{"objective": "dragon", "spawnAtGameTime": 623}]})");
    const char* arrive = R"({"kind":"self_arrive_before_spawn","objective":"dragon"})";
    EXPECT_EQ(truth(arrive), Truth::yes);
    EXPECT_NEAR(answer(arrive).facts["spare_sec"].as_f64().value(), 3, 1e-9);
    match.cycles.member("cycles").item(0).set("spawnAtGameTime", 622.9);
    EXPECT_EQ(truth(arrive), Truth::no);
}

TEST_F(JungleConditions, ReadThePlayersVitals) {
    // 300 of 1000 is 30 percent, and health must lie below the value: 30 fails, 30.1 passes. No
    // resource is given, hence unknown and not no.
    match.snapshot.member("activePlayer").set("championStats", parsed(R"({"currentHealth": 300, "maxHealth": 1000})"));
    EXPECT_EQ(truth(R"({"kind":"self_vitals","metric":"health","value":30})"), Truth::no);
    EXPECT_EQ(truth(R"({"kind":"self_vitals","metric":"health","value":30.1})"), Truth::yes);
    EXPECT_EQ(truth(R"({"kind":"self_vitals","metric":"resource","value":30})"), Truth::unknown);
}

}
}
