/*
 * Checks the facts about a running match that are worked out from two sources: the game's own
 * JSON, and what the minimap shows or where somebody was last sighted. The fixture fills a
 * document and a context with a match at 600 s. A test changes one of them and then calls facts(),
 * which reads the document anew, so a change has to come before the call. Broken or missing input
 * has to leave gaps in the facts, not guesses.
 */
#include "coach/questions/match_facts.hpp"
#include <gmock/gmock.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// The minimap frame below is from 599000 and fresh for 2000 ms, so at 600000 it still shows where
// they are now. Past 601000 it wouldn't.
constexpr std::uint64_t now_ms = 600'000;

// Ahri in the middle lane, with Vi, against Lee Sin and Syndra, at 10:00. The minimap shows her and Syndra.
struct MatchFacts : testing::Test {
    MatchFacts() {
        context.lcu_cycle.role = MatchRole::mid;
        context.game_time = 600;
        // The order of allPlayers matters: tests reach players by index, and Ahri, first here,
        // gets the id p0, Syndra, fourth, p3.
        document = parsed(R"({
            "activePlayer": {"riotId": "Me#1", "level": 6, "currentGold": 512.5,
                "abilities": {"Q": {"abilityLevel": 3}, "R": {"abilityLevel": 1}},
                "championStats": {"currentHealth": 350.0, "maxHealth": 1000.0, "moveSpeed": 345.0, "armor": "?",
                                  "attackSpeed": 0.6251, "resourceType": "MANA"}},
            "gameData": {"mapNumber": 11, "gameMode": "CLASSIC", "gameTime": 600.0, "gameVersion": "16.15.1"},
            "events": {"Events": [
                {"EventID": 1, "EventName": "DragonKill", "EventTime": 330.0, "KillerName": "They", "DragonType": "Air"},
                {"EventID": 2, "EventName": "ChampionKill", "EventTime": 400.0, "KillerName": "Me", "VictimName": "Syn"},
                {"EventID": 3, "EventName": "TurretKilled", "EventTime": 590.0, "KillerName": "Me",
                 "TurretKilled": "Turret_TChaos_L1_P3_1"}]},
            "allPlayers": [
                {"riotId": "Me#1", "riotIdGameName": "Me", "team": "ORDER", "championName": "Ahri",
                 "position": "MIDDLE", "isDead": false, "level": 6, "items": [],
                 "scores": {"kills": 1, "deaths": 0, "assists": 0, "creepScore": 60}},
                {"riotId": "Vi#1", "team": "ORDER", "championName": "Vi", "position": "JUNGLE", "isDead": false,
                 "level": 6, "items": []},
                {"riotId": "Lee#1", "team": "CHAOS", "championName": "Lee Sin", "position": "JUNGLE", "isDead": true,
                 "respawnTimer": 12.4, "level": 6, "items": []},
                {"riotId": "Syn#1", "riotIdGameName": "Syn", "team": "CHAOS", "championName": "Syndra",
                 "position": "MIDDLE", "isDead": false, "level": 5,
                 "items": [{"itemID": 3157, "count": 1, "price": 450, "displayName": "Zhonya's Hourglass"},
                           {"itemID": 1001, "count": 1, "price": 300, "displayName": "Boots"}]}]})");
        context.sightings.game_key = "7";
        context.map_position_evidence = parsed(R"({"availability": {"usable": true}, "sourceInstanceId": "a",
            "sourceGeneration": 1, "sourceFrameId": "1", "observedAtMs": 599000, "freshForMs": 2000})");
        see({{"ahri", "ally", {7000, 7000}}, {"syndra", "enemy", {8000, 8100}}});
    }

    struct Icon {
        const char *champion, *team;
        MapPoint at;
    };
    // Replaces all icons and keeps the rest of the evidence, so see({}) is a fresh frame with
    // nobody on it, not a missing one.
    void see(std::initializer_list<Icon> icons) {
        Json positions = Json::array();
        for (const auto& [champion, team, at] : icons)
            positions.push(Json::object({{"champion", champion},
                                         {"team", team},
                                         {"confidence", 0.9},
                                         {"bindingAuthority", "official_roster_unique_token"},
                                         {"game_coord", Json::object({{"x", at.x}, {"y", at.y}})}}));
        context.map_position_evidence.set("minimap_positions", std::move(positions));
    }
    Json facts() {
        context.lcu_cycle.match = live_match(document);
        return build_live_match_facts(context, now_ms - 500, now_ms);
    }

    Json document;  // as the game tells the match
    CoachLiveContext context;
};

TEST_F(MatchFacts, TellOfNoDragonsOnOtherMaps) {
    document.member("gameData").set("mapNumber", 12);
    EXPECT_EQ(facts()["objectives"], Json::array());
}

TEST_F(MatchFacts, TellWhoIsWhereAndWhatIsNext) {
    const Json told = facts();
    EXPECT_EQ(told["you"], parsed(R"({"id": "p0", "champion": "Ahri", "role": "MID"})"));
    EXPECT_EQ(told["laneOpponent"], Json("p3"));
    // It was killed at 330 and comes back 300 s later, at 630, which is 30 s from now.
    EXPECT_EQ(told["objectives"][0], parsed(R"({"objective": "dragon", "spawnInSec": 30, "gone": false})"));
    EXPECT_EQ(told["selfPosition"]["positionSource"], Json("observed"));
    EXPECT_EQ(told["selfPosition"]["region"], Json("中路"));
    EXPECT_EQ(told["selfPosition"]["farFromOwnTower"], Json(false));
    EXPECT_EQ(told["travelFromSelf"]["seconds"]["dragon"], Json(14));
    // Newest first, with ages taken from 600. The champion kill at 400 isn't among them.
    EXPECT_EQ(told["mapEvents"]["recent"],
              parsed(R"([{"event": "TurretKilled", "ageSec": 10}, {"event": "DragonKill", "ageSec": 270,
                          "dragonType": "Air"}])"));
    EXPECT_EQ(told["mapEvents"]["allyDragonsKnown"], Json(0));
    EXPECT_EQ(told["waves"][0], parsed(R"({"lane": "top", "available": false})"));

    const Json& stats = told["selfStats"];
    // Rounded to two decimals, 0.6251 becomes 0.63, while gold is rounded to a whole number, 512.5
    // up to 513.
    EXPECT_EQ(stats["attackSpeed"], Json(0.63));
    EXPECT_EQ(stats["currentGold"], Json(513));
    EXPECT_FALSE(stats.contains("armor")) << "what isn't known is no zero";
    // W and E, which the game doesn't list above, stay in as null, not as level 0.
    EXPECT_EQ(stats["abilityLevels"], parsed(R"({"Q": 3, "W": null, "E": null, "R": 1})"));
}

TEST_F(MatchFacts, CompareWithTheOpponent) {
    const Json opponent = facts()["players"][3];
    EXPECT_EQ(opponent["positionSummary"], Json("Syndra：现在看到在中路"));
    EXPECT_EQ(opponent["items"], parsed(R"(["Zhonya's Hourglass"])"));
    // The price fields above add up to only 450 + 300 = 750. What counts is an item's full cost,
    // 3250 for the Hourglass and 300 for the Boots, which are in the sum though not in the list.
    EXPECT_EQ(opponent["itemGold"], Json(3550));
    // From (8000, 8100) to (7000, 7000) it's about 1487 units, 4.3 s at a speed of 345.
    EXPECT_EQ(opponent["lastSeenToSelfTravelSec"], Json(4));
    // He is a level up and was first to 6, but has no items against 3550 gold, and 350 of 1000
    // health, told as four tenths. That outweighs the level, so the lean goes to the opponent.
    EXPECT_EQ(opponent["vsYou"]["diff"], Json("你高1级、你先到6级、你装备少3550、你血量约4成"));
    EXPECT_EQ(opponent["vsYou"]["lean"], Json("他强"));
    EXPECT_EQ(opponent["vsYou"]["levels"], Json("你6级，他5级"));

    // Only the champion changes, the position stays JUNGLE.
    document.member("allPlayers").item(1).set("championName", "Pantheon");
    EXPECT_EQ(facts()["players"][1]["phaseStrength"], Json(1)) << "as a jungler";

    const Json dead = facts()["players"][2];
    EXPECT_EQ(dead["respawnSec"], Json(12));
    EXPECT_EQ(dead["positionSummary"], Json("Lee Sin：已阵亡，现在没看到"));
    EXPECT_FALSE(dead.contains("lastSeenToSelfTravelSec"));
}

TEST_F(MatchFacts, SayHowAPlaceIsKnown) {
    see({});
    context.sightings.allies["ahri"] = {.last = {588, {7000, 7000}}};
    context.sightings.allies["vi"] = {.last = {588, {3000, 5000}}};
    // Sighted at 570, so 30 s ago, and the two allies at 588, so 12 s ago.
    context.sightings.enemies["syndra"] = {570, {12000, 2600}, "lower"};
    Json told = facts();
    EXPECT_EQ(told["selfPosition"]["positionSource"], Json("recent"));
    EXPECT_EQ(told["selfPosition"]["assumption"], Json("按你12秒前的位置算"));
    EXPECT_FALSE(told["selfPosition"].contains("region"));
    EXPECT_EQ(told["players"][1]["positionSummary"], Json("Vi：现在没看到；最后 12 秒前在我方上半野区"));
    EXPECT_EQ(told["players"][3]["lastSeen"]["ageSec"], Json(30));
    EXPECT_FALSE(told["players"][3].contains("lastSeenToSelfTravelSec")) << "an assumption is no anchor";

    // Without sightings his role's lane is assumed. Mid has one, jungle hasn't, so then there's
    // neither a place nor a travel time.
    context.sightings = {};
    EXPECT_EQ(facts()["selfPosition"]["assumption"], Json("按你在中路算"));
    context.lcu_cycle.role = MatchRole::jungle;
    EXPECT_EQ(facts()["selfPosition"]["positionSource"], Json("none"));
    EXPECT_EQ(facts()["travelFromSelf"]["seconds"]["top"], Json());
}

// Whatever the game leaves out is left out here.
TEST_F(MatchFacts, ComeFromAnything) {
    context.map_position_evidence = {};
    // Wrong from the outside in: no object, a list, members of wrong types, then entries of wrong
    // types.
    for (
        const char* broken :
        {"null", "[]", R"({"allPlayers": 7, "events": [], "activePlayer": "x"})",
         R"({"allPlayers": [null, 3, {"team": 5, "items": {"a": 1}}], "events": {"Events": [null, {"EventName": 3}]}})"}) {
        document = parsed(broken);
        const Json told = facts();
        EXPECT_FALSE(told.contains("you")) << broken;
        EXPECT_TRUE(told["selfStats"].is_null()) << broken;
        // His role is still mid, but no lane is assumed from it when the match doesn't tell who he
        // is.
        EXPECT_EQ(told["selfPosition"]["positionSource"], Json("none")) << broken;
    }
}

}
}
