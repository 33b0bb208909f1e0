/*
 * Checks conditions about places, objectives, fights, waves and recent events against a match
 * built by hand. Some are answered straight from the readings a test has written. Others depend on
 * what was seen earlier, and for those the test first lets a pass complete the readings, which
 * also updates the memory kept in the fixture. Passes must therefore come in the order of play,
 * and a question sees the state left by the last one. As elsewhere, unknown is expected where the
 * evidence is missing, old or could still go either way.
 */
#include <gmock/gmock.h>
#include "coach/reminders/conditions/condition_memory.hpp"
#include "coach/reminders/conditions/condition_readings.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

struct MapState : testing::Test {
    WatchedMatch match;
    ConditionMemory state;

    ConditionAnswer answer(std::string_view condition) {
        return match.ask([&](const ConditionContext& context) {
            return state_asked_for(parsed(condition), context, state.life_history);
        });
    }
    Truth truth(std::string_view condition) { return answer(condition).truth; }
    void know(std::string_view reading, std::string_view value) { match.readings.set(reading, parsed(value)); }

    // As if a rule asked for this kind
    void pass_at(double game_time, std::string_view kind) {
        match.game_time = game_time;
        state.asked_kinds = {condition_kind_named(kind)};
        // Works on a copy, because match.readings is in use by the context while the pass runs.
        // What the test wrote beforehand is kept and completed, not thrown away.
        Json readings = match.readings;
        match.ask([&](const ConditionContext& context) { complete_condition_readings(state, readings, context); });
        match.readings = std::move(readings);
    }
};

TEST_F(MapState, TellsWherePlayersAre) {
    const char *lower = R"({"kind":"self_area","area":"lower_half"})",
               *theirs = R"({"kind":"ally_area","position":"JUNGLE","area":"enemy_half"})";
    EXPECT_EQ(truth(lower), Truth::unknown);
    // Here x exceeds y by 1000, which is enough for the lower half. With 8000 the difference is
    // 900 and neither half is certain.
    know("selfCurrentPosition", R"({"x": 8100, "y": 7100})");
    EXPECT_EQ(truth(lower), Truth::yes);
    know("selfCurrentPosition", R"({"x": 8000, "y": 7100})");
    EXPECT_EQ(truth(lower), Truth::unknown) << "too near the middle";
    // The mirrored point: y exceeds x by 1000, so the upper half is just as certain and the answer
    // is a plain no.
    know("selfCurrentPosition", R"({"x": 7100, "y": 8100, "ageSec": 6})");
    know("selfPosition", R"({"x": 7100, "y": 8100})");
    EXPECT_EQ(truth(lower), Truth::no);

    know("allyPositions", R"({"JUNGLE": {"dead": false, "ageS": 1, "x": 8000, "y": 7420}})");
    EXPECT_EQ(truth(theirs), Truth::yes);
    // The position is still there, but a dead ally stands nowhere, which gives no and not unknown.
    match.readings.member("allyPositions").member("JUNGLE").set("dead", true);
    EXPECT_EQ(truth(theirs), Truth::no);
}

TEST_F(MapState, KnowsWhatIsAtStake) {
    // Baron and one dragon, observed at 600 seconds. The name of the dragon is a parameter because
    // the elder comes in place of the usual one.
    auto spawns = [&](double baron, std::string_view dragon, double at) {
        match.cycles =
            Json::object({{"gameId", "7001"},
                          {"available", true},
                          {"observedGameTime", 600.0},
                          {"observedAtMs", WatchedMatch::moment},
                          {"cycles", Json::array({Json::object({{"objective", "baron"}, {"spawnAtGameTime", baron}}),
                                                  Json::object({{"objective", dragon}, {"spawnAtGameTime", at}})})}});
    };
    const char *stakes = R"({"kind":"stakes"})",
               *soon = R"({"kind":"objective_state","objective":"dragon","state":"spawn_within","value":60})",
               *elder = R"({"kind":"objective_state","objective":"elder","state":"up"})";
    EXPECT_EQ(truth(stakes), Truth::unknown);
    // 660 - 600 = 60, so the dragon spawns just within the 60 seconds asked for.
    spawns(1200, "dragon", 660);
    EXPECT_EQ(truth(stakes), Truth::no);
    EXPECT_EQ(answer(soon).facts.to_text(),
              R"({"objective_state":{"objective":"dragon","spawnIn":60.0,"state":"spawn_within"}})");
    EXPECT_EQ(truth(elder), Truth::no);
    // Three dragons for the enemies: the next one would give them the soul, and that raises the
    // stakes though nothing is about to spawn.
    for (int i = 0; i < 3; ++i) match.happens(R"({"EventName": "DragonKill", "KillerName": "P6"})");
    EXPECT_EQ(answer(stakes).facts["stakes_reason"], Json("soul_point"));
    // A spawn time equal to the game time already counts as up. The usual dragon is then neither
    // up nor soon to come.
    spawns(1200, "elder", 600);
    EXPECT_EQ(truth(elder), Truth::yes);
    EXPECT_EQ(truth(soon), Truth::no);
    EXPECT_EQ(truth(R"({"kind":"objective_state","objective":"dragon","state":"up"})"), Truth::no);
}

TEST_F(MapState, CountsWhoCanJoinAFight) {
    know("selfCurrentPosition", R"({"x": 5000, "y": 5000})");
    // At speed 400, ten seconds are 4000 units; index 7 was seen 4000 away and index 6 is presumed
    // 3000 away, while index 8 is dead for a minute. The ally has no known place, so he could
    // still even out the numbers.
    know("battlefield", R"({"gameTime": 600, "team": "ORDER", "observationCurrent": true,
        "enemies": [{"index": 7, "key": "zed", "speed": 400, "spot": {"state": "seen", "x": 5000, "y": 9000, "ageS": 1},
                     "sighted": {"ageS": 1, "x": 5000, "y": 9000, "side": "upper", "dragon": 9000, "baron": 1400}},
                    {"index": 6, "key": "nocturne", "speed": 400, "spot": {"state": "anchored", "x": 5000, "y": 8000,
                     "ageS": 5, "anchor": {"source": "kill", "lane": "top", "victim": "garen"}}, "sighted": null},
                    {"index": 8, "key": "ashe", "speed": 400, "spot": {"state": "dead", "respawnS": 60}, "sighted": null}],
        "allies": [{"index": 1, "key": "vi", "speed": 400, "spot": {"state": "unknown"}, "sighted": null}]})");
    const char* fewer = R"({"kind":"local_count","compare":"enemy_minus_ally_gte","horizonSeconds":10,"value":1})";
    EXPECT_EQ(truth(fewer), Truth::unknown) << "an ally may come";
    match.readings.member("battlefield").set("allies", Json::array());
    const ConditionAnswer found = answer(fewer);
    EXPECT_EQ(found.truth, Truth::yes);
    // Comes from the enemy who is placed by a kill and not by sight; the victim's name is turned
    // into his role.
    EXPECT_EQ(found.facts["enemy_last_place"].to_text(), R"({"lane":"top","source":"kill","victimRole":"TOP"})");

    EXPECT_EQ(truth(R"({"kind":"enemy_sighted_area","area":"baron","compare":"gte","value":1,"withinSeconds":10})"),
              Truth::yes);
    // An enemy without any sighting counts as unseen, even for a span as long as 300 seconds.
    EXPECT_EQ(truth(R"({"kind":"enemy_unseen_count","compare":"gte","value":1,"seconds":300})"), Truth::yes);
    EXPECT_EQ(truth(R"({"kind":"enemy_role_unseen","team":"enemy","position":"self"})"), Truth::no);
    // One enemy near baron isn't two, but without a current observation a second one can't be
    // ruled out.
    match.readings.member("battlefield").set("observationCurrent", false);
    EXPECT_EQ(truth(R"({"kind":"enemy_sighted_area","area":"baron","compare":"gte","value":2,"withinSeconds":10})"),
              Truth::unknown);
    // The battlefield was drawn up at 600 and is now 1.2 seconds old, too old to count who is
    // near.
    match.game_time = 601.2;
    EXPECT_EQ(truth(fewer), Truth::unknown) << "that was before";
}

TEST_F(MapState, WeighsAFight) {
    const char *duel = R"({"kind":"duel_odds","target":"opponent","result":"favorable"})",
               *fight = R"({"kind":"local_fight_odds","horizonSeconds":10,"result":"unfavorable"})";
    match.snapshot.member("gameData").set("gameVersion", "16.15.1");  // whose prices are known
    match.player(2).set("level", 10);
    EXPECT_EQ(truth(duel), Truth::yes) << "though nobody knows when Zed is strong";
    match.player(7).set("championName", "Kayle");

    know("selfCurrentPosition", R"({"x": 5000, "y": 5000})");
    // One enemy 1000 units away against the player alone, who is level 10 since the duel above.
    // The enemy's level decides: once he is 13, the fight becomes unfavorable.
    know("battlefield", R"({"gameTime": 600, "team": "ORDER", "meIndex": 2, "allies": [],
        "enemies": [{"index": 7, "speed": 400, "spot": {"state": "seen", "x": 5000, "y": 6000}}]})");
    EXPECT_EQ(truth(fight), Truth::no);
    match.player(7).set("level", 13);
    EXPECT_EQ(truth(fight), Truth::yes);
    // An ally whose place isn't known might turn the fight, so the clear answer is lost.
    match.readings.member("battlefield").set("allies", parsed(R"([{"index": 1, "spot": {"state": "unknown"}}])"));
    EXPECT_EQ(truth(fight), Truth::unknown);
}

TEST_F(MapState, WavesMustStayWhereTheyAre) {
    const char* theirs = R"({"kind":"lane_wave","lane":"self","state":"their_side"})";
    // Game time stays at 600 and the age shrinks instead, which moves the moment of the
    // observation forward. From an age of 6000 to 3001 the wave has stayed for 2999 ms, to 3000
    // for the full three seconds. An "even" in between starts the count again.
    auto see = [&](std::uint64_t age_ms, std::string_view push) {
        know("laneWaves", fmt::format(R"({{"mid": {{"push": "{}", "ageMs": {}}}}})", push, age_ms));
        pass_at(600, "lane_wave");
        return truth(theirs);
    };
    EXPECT_EQ(see(6000, "ally"), Truth::unknown);
    EXPECT_EQ(see(3001, "ally"), Truth::unknown);
    EXPECT_EQ(see(3000, "ally"), Truth::yes) << "three seconds";
    EXPECT_EQ(see(0, "even"), Truth::no);
    EXPECT_EQ(see(0, "ally"), Truth::unknown) << "from the beginning";
}

TEST_F(MapState, PointsOutWhatJustHappened) {
    const char *items = R"({"kind":"opp_new_items"})", *home = R"({"kind":"self_left_home"})";
    // The first pass only records what the opponent owns; without it there would be nothing to
    // compare the later items with.
    pass_at(600, "opp_new_items");
    EXPECT_EQ(truth(items), Truth::no);
    // By the listed price alone, item 1 would win with 350 against 300.
    match.player(7).set("items", parsed(R"([{"itemID": 1, "price": 350, "count": 1, "consumable": false},
        {"itemID": 3134, "price": 300, "count": 1, "consumable": false, "displayName": "Dirk"}])"));
    pass_at(605, "opp_new_items");
    EXPECT_EQ(answer(items).facts.to_text(), R"({"itemId":3134,"itemName":"Dirk","oppNewItems":true})")
        << "only its last step is the cheaper one";
    // Passes follow every 4 seconds up to 633, when the purchase of 605 is 28 seconds old. At 635
    // it is exactly 30 and no longer new.
    for (double time = 609; time < 635; time += 4) pass_at(time, "opp_new_items");
    EXPECT_EQ(truth(items), Truth::yes);
    pass_at(635, "opp_new_items");
    EXPECT_EQ(truth(items), Truth::no) << "half a minute later it isn't new";

    // Leaving takes two passes: one that finds the player at home and a later one that finds him
    // away.
    know("selfCurrentPosition", R"({"x": 500, "y": 500})");
    pass_at(700, "self_left_home");
    EXPECT_EQ(truth(home), Truth::no);
    know("selfCurrentPosition", R"({"x": 6000, "y": 6000})");
    pass_at(704, "self_left_home");
    EXPECT_EQ(truth(home), Truth::yes);
}

TEST_F(MapState, RecognisesAGank) {
    const char* ganked = R"({"kind":"ally_ganked"})";
    // P0 is the player's top laner and P6 the enemy jungler, whose assist makes this a gank. At
    // 600 the kill is 9 seconds old; at 601 it is 10 and doesn't count any more.
    match.happens(R"({"EventName": "ChampionKill", "EventTime": 591, "VictimName": "P0", "KillerName": "P5",
                      "Assisters": ["P6"]})");
    const ConditionAnswer found = answer(ganked);
    EXPECT_EQ(found.truth, Truth::yes);
    EXPECT_EQ(found.facts["lane"], Json("top"));
    match.game_time = 601;
    EXPECT_EQ(truth(ganked), Truth::no);
    match.happens(R"({"EventName": "ChampionKill", "EventTime": 600, "VictimName": "P0", "KillerName": "P5",
                      "Assisters": []})");
    EXPECT_EQ(truth(ganked), Truth::no) << "their jungler wasn't there";
}

TEST_F(MapState, ComparesTheRichest) {
    // For this role the answer is there without any prices; for MID it takes them.
    match.role = "TOP";
    EXPECT_EQ(truth(R"({"kind":"self_carry"})"), Truth::no);
    match.role = "MID";
    EXPECT_EQ(truth(R"({"kind":"self_carry"})"), Truth::unknown) << "the prices of this version aren't known";
}

TEST_F(MapState, TellsOfEnemiesWhoRoam) {
    const char* roam = R"({"kind":"enemy_role_unseen","mode":"roam","team":"enemy","position":"MID"})";
    EXPECT_EQ(truth(roam), Truth::unknown);
    // The window says that he roams and the cue is passed on as it is. The 4.0 seconds come from
    // his sighting in the battlefield.
    know("roamWindows", R"({"MID": true, "cues": {"MID": "nearby"}})");
    know("battlefield", R"({"gameTime": 600, "team": "ORDER", "enemies": [{"index": 7, "sighted": {"ageS": 4}}]})");
    EXPECT_EQ(answer(roam).facts.to_text(),
              R"({"position":"MID","roam_cue":"nearby","roam_visible":true,"unseen_sec":4.0})");
    // A window that is closed is a no; without the reading, as at the start, it is unknown.
    know("roamWindows", R"({"MID": false})");
    EXPECT_EQ(truth(roam), Truth::no);
}

}
}
