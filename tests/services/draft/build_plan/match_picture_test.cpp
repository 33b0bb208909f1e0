/*
 * Runs a live-game snapshot through project_build_plan and checks either the picture of the match
 * that comes out or the cause of the refusal. One test reads a good snapshot, the other spoils one
 * thing at a time in a fresh copy. The snapshot is set against a context and the League client's
 * data, so a disagreement between them is a case of its own.
 */
#include "services/draft/build_plan/match_picture.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::draft {
namespace {

// Ahri is the player, Vi her ally and Syndra the enemy. Ahri's items are out of slot order, with
// an itemID of 0 and a missing count; Vi has no position, a level of 40 and a slot 7.
Json snapshot() {
    return parsed(
        R"({"gameData":{"gameId":7001,"gameMode":"classic","mapNumber":11,"gameTime":600.5,"gameVersion":"16.15.1"},
        "activePlayer":{"currentGold":1200.5},
        "allPlayers":[
            {"championName":"Ahri","team":"ORDER","position":"MIDDLE","level":9,
             "items":[{"itemID":3020,"slot":3},{"itemID":0,"slot":4},{"itemID":1056,"slot":0,"count":1}]},
            {"championName":"Vi","team":"ORDER","position":"","level":40,"items":[{"itemID":1,"slot":7}]},
            {"championName":"Syndra","team":"CHAOS","position":"MIDDLE","items":[]}]})");
}

// The context keeps match 7001 whatever the snapshot says, and the map is an argument of its own
// so that either side can be the one that disagrees.
Result<Json> picture(const Json& told, const Json& client = {}, std::int64_t map = 11) {
    const bridge::BridgeState state;
    const PictureContext context{.game_id = 7001,
                                 .phase = GamePhase::in_progress,
                                 .version = {},
                                 .locale = "en-US",
                                 .client = client,
                                 .map_id = map};
    return project_build_plan(told, told["allPlayers"][0], context, state);
}

TEST(MatchPicture, TellsWhoPlaysWhatWithWhichItems) {
    const Json client = parsed(R"({"laneAuthority":"official_in_game","matchContext":{"teams":{"ally":[
        {"championKey":"Vi","role":"JUNGLE","roleAuthority":"official_in_game"}]}}})");
    const Json found = picture(snapshot(), client).value();
    EXPECT_EQ(found["matchId"], "7001");
    EXPECT_EQ(found["role"], "MID");
    EXPECT_EQ(found["currentGold"], 1200.5);
    // Items come sorted by slot, itemID 0 is dropped and a missing count becomes 1.
    EXPECT_EQ(found["player"]["items"],
              parsed(R"([{"itemId":1056,"slot":0,"count":1},{"itemId":3020,"slot":3,"count":1}])"));
    EXPECT_EQ(found["allies"][0]["role"], "JUNGLE");
    // Null means unknown, as for Vi's level 40 and her whole list with slot 7, while Syndra's
    // empty list is known and stays an empty array.
    EXPECT_TRUE(found["allies"][0]["level"].is_null());
    EXPECT_TRUE(found["allies"][0]["items"].is_null()) << "no such slot";
    EXPECT_EQ(found["enemies"][0]["items"], Json::array());
}

TEST(MatchPicture, RefusesWhatIsAmbiguous) {
    struct Case {
        const char* pointer;  // one member, below gameData or the player
        const char* value;
        const char* code;
    };
    const Case cases[] = {
        {"gameMode", "\"ARAM\"", "unsupported_mode"},    {"gameMode", "7", "unsupported_mode"},
        {"mapNumber", "12", "unsupported_map"},          {"gameTime", "-1", "game_time_unknown"},
        {"gameTime", "\"600\"", "game_time_unknown"},    {"gameId", "7002", "match_identity_conflict"},
        {"gameVersion", "\"x\"", "game_version_unknown"}};
    for (const Case& c : cases) {
        Json told = snapshot();
        told.member("gameData").set(c.pointer, parsed(c.value));
        EXPECT_EQ(picture(told).error().cause(), c.code) << c.pointer << c.value;
    }
    const Case of_player[] = {{"team", "\"order\"", "player_identity_unknown"},
                              {"championName", "\"?\"", "champion_identity_unknown"},
                              {"position", "\"\"", "player_role_unknown"},
                              {"items", "[{\"itemID\":1,\"slot\":0,\"count\":11}]", "player_inventory_unknown"}};
    for (const Case& c : of_player) {
        Json told = snapshot();
        told.member("allPlayers").item(0).set(c.pointer, parsed(c.value));
        EXPECT_EQ(picture(told).error().cause(), c.code) << c.pointer;
    }
    Json twice = snapshot();
    twice.member("allPlayers").item(1).set("championName", "Ahri");
    EXPECT_EQ(picture(twice).error().cause(), "duplicate_champion_identity");
    // Here the snapshot still says map 11 and only the context says 12.
    EXPECT_EQ(picture(snapshot(), {}, 12).error().cause(), "unsupported_map");
}

}
}
