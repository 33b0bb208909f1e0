/*
 * Checks how the running game, the client's session and the user's corrections are joined into one
 * context. build_lcu_live_snapshot makes lineups from the game alone, or null where the positions
 * don't hold. attach_match_context lays a match over a context that may already have content, and
 * run_lcu_cycle does the whole round from the bridge and returns match, context and role. The
 * tests use either a plain game of ten players, broken in one place, or a match story with a
 * bridge that holds its session.
 */
#include "coach/context/lcu_snapshot.hpp"
#include <gtest/gtest.h>
#include "coach/context/lcu_cycle.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "support/live_match.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::coach {
namespace {

// One index ties a position to the champions of both teams: 2 is the middle lane with Ahri against
// Zed.
constexpr const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
constexpr const char* blue[] = {"Garen", "Vi", "Ahri", "Jinx", "Leona"};
constexpr const char* red[] = {"Ornn", "Amumu", "Zed", "Caitlyn", "Thresh"};

// Ten players; the user is Ahri in the middle lane.
Json full_match() {
    Json players = Json::array();
    for (const char* team : {"ORDER", "CHAOS"})
        for (std::size_t i = 0; i < 5; ++i) {
            // The string_view makes this a comparison of texts; two const char pointers would be
            // compared by address. Blue gets the places 0 to 4 and red 5 to 9, which the tests
            // below use to pick a player.
            const char* champion = team == std::string_view("ORDER") ? blue[i] : red[i];
            players.push(Json::object({{"championName", champion},
                                       {"riotId", std::string(champion) + "#EUW"},
                                       {"position", positions[i]},
                                       {"team", team}}));
        }
    return Json::object({{"activePlayer", Json::object({{"riotId", "Ahri#EUW"}})},
                         {"allPlayers", std::move(players)},
                         {"gameData", Json::object({{"gameMode", "CLASSIC"}, {"mapNumber", 11}, {"gameId", 7}})}});
}

TEST(LiveSnapshot, TellsBothLineupsAndTheUsersOpponent) {
    const Json live = build_lcu_live_snapshot(live_match(full_match()));
    EXPECT_EQ(live["laneAuthority"], Json("official_in_game"));
    // The text lists the keys in alphabetical order, not in the order of the lanes.
    EXPECT_EQ(live["myLaneAssignments"].to_text(),
              R"({"ADC":"Jinx","JUNGLE":"Vi","MID":"Ahri","SUPPORT":"Leona","TOP":"Garen"})");
    EXPECT_EQ(live["enemyHero"], Json("Zed"));
    EXPECT_EQ(live["mapSide"], Json("blue"));
    EXPECT_EQ(live["enemyTeam"][4]["slot"], Json("E5"));
    EXPECT_EQ(live["matchContext"]["focus"]["championKey"], Json("Ahri"));
    EXPECT_EQ(live["matchContext"]["laneOpponent"]["championKey"], Json("Zed"));
    EXPECT_EQ(live["matchContext"]["quality"]["roleBoundCount"], Json(10));
    // The ally fields belong to the partial snapshot only, as the next test shows.
    EXPECT_FALSE(live.contains("allyTeam"));
}

TEST(LiveSnapshot, AnOpenLaneMakesItPartial) {
    Json match = full_match();
    // Place 7 is red's third player, Zed.
    match.member("allPlayers").item(7).erase("position");  // the user's opponent
    const Json live = build_lcu_live_snapshot(live_match(match));
    EXPECT_EQ(live["laneAuthority"], Json("official_in_game_partial"));
    // The key stays with null as its value, so an unknown opponent can be told from a field that
    // was never written.
    EXPECT_TRUE(live.contains("enemyHero") && live["enemyHero"].is_null());
    EXPECT_EQ(live["matchContext"]["quality"]["missingRoles"], Json::array({"MID"}));
    // Without Zed the third enemy is Caitlyn, who gets E3 instead of E4.
    EXPECT_EQ(live["enemyTeam"][2]["slot"], Json("E3")) << "who is left out takes no number";
    EXPECT_TRUE(live.contains("allyTeam") && live.contains("allyLaneAssignments") &&
                live.contains("theirLaneAssignments"));
}

TEST(LiveSnapshot, SaysNothingWhenThePositionsCannotBeTrusted) {
    Json nine = full_match();
    // Copies all but Thresh into a new list; a lineup of nine gives no snapshot at all.
    nine.member("allPlayers") =
        Json(Json::Items(nine["allPlayers"].items().begin(), nine["allPlayers"].items().end() - 1));
    EXPECT_TRUE(build_lcu_live_snapshot(live_match(nine)).is_null());

    Json two_in_one_lane = full_match();
    // Leona now shares the lane of Jinx, whose position is spelled "BOTTOM", so the clash shows
    // only once both spellings are read as one role.
    two_in_one_lane.member("allPlayers").item(4).set("position", "ADC");
    EXPECT_TRUE(build_lcu_live_snapshot(live_match(two_in_one_lane)).is_null());

    Json no_position = full_match();
    // The user's own lane is indispensable, while the missing lane of the opponent above only made
    // the snapshot partial.
    no_position.member("allPlayers").item(2).set("position", "");  // the user
    EXPECT_TRUE(build_lcu_live_snapshot(live_match(no_position)).is_null());
    EXPECT_TRUE(build_lcu_live_snapshot({}).is_null());
}

TEST(MatchContext, TheGamesLineupReplacesTheClients) {
    const Json context =
        attach_match_context(parsed(R"({"myHero": "Lux", "queueId": 420})"), live_match(full_match()), 4711);
    EXPECT_EQ(context["myHero"], Json("Ahri"));
    EXPECT_EQ(context["queueId"], Json(420));
    // The number passed in wins over the game's own 7, which is used only if none is passed, as in
    // the next check.
    EXPECT_EQ(context["matchContext"]["match"]["gameId"], Json(4711));
    EXPECT_EQ(attach_match_context({}, live_match(full_match()), {})["matchContext"]["match"]["gameId"], Json(7));
    // A context that isn't an object is replaced by an empty one.
    EXPECT_EQ(attach_match_context(Json("text"), {}, {}), Json::object());
}

TEST(MatchContext, AnOfficialContextOnlyFillsWhatIsEmpty) {
    Json official = build_lcu_live_snapshot(live_match(full_match()));
    Json context = Json::object({{"laneAuthority", "official_in_game"},
                                 {"matchContext", official["matchContext"]},
                                 {"myHero", ""},
                                 {"enemyHero", nullptr},
                                 {"myTeam", Json::array()}});
    // No live match is passed, so whatever gets filled in comes from the matchContext that the
    // context already carries.
    context = attach_match_context(std::move(context), {}, {});
    EXPECT_EQ(context["myHero"], Json("")) << "an empty text counts as filled";
    EXPECT_EQ(context["enemyHero"], Json("Zed"));
    EXPECT_EQ(context["myTeam"].size(), 5u);
    // A missing field is filled like one that is null or an empty list.
    EXPECT_EQ(context["userRole"], Json("MID"));
    EXPECT_EQ(context["enemyLaneAssignments"]["TOP"], Json("Ornn"));
}

// Puts the bridge into a running match with the story's player 2 as the user. The lock is held
// until the function returns, so a caller has to release its own before the call.
void tell_of_match(bridge::BridgeState& bridge, Json session) {
    const auto inner = bridge.inner.lock();
    inner->lcu_transport_available = true;
    inner->raw_gameflow_phase = "InProgress";
    inner->current_summoner = Json::object({{"puuid", test::story_puuid(2)}});
    inner->gameflow_session = std::move(session);
}

// A champion newer than this program is known to the client alone, which the bridge has asked.
TEST(MatchContext, NamesTheChampionsThatTheClientsSessionNumbers) {
    constexpr const char* newcomer = "Newcomer";
    constexpr int newcomer_id = 99990;
    bridge::BridgeState bridge;
    Json session = test::story_session();
    // Only the session gets the new number; the game's player list is left as the story tells it.
    session.member("gameData").member("teamTwo").item(0).set("championId", newcomer_id);
    tell_of_match(bridge, std::move(session));
    // Without this entry nothing could turn 99990 into a name.
    bridge.inner.lock()->champion_catalog[newcomer_id] = {.key = newcomer, .name = "新人"};
    const Json context = attach_match_context(bridge::lcu_update_payload(bridge), live_match(test::story_at(60)), 7001);
    // The lanes come from the session's selected positions, and therefore the enemy's top lane
    // below is the newcomer's.
    EXPECT_EQ(context["laneAuthorityReason"], "gameflow_selected_position");
    EXPECT_EQ(context["myLaneAssignments"],
              parsed(R"({"TOP":"Garen","JUNGLE":"Vi","MID":"Ahri","ADC":"Jinx","SUPPORT":"Thresh"})"));
    EXPECT_EQ(context["enemyLaneAssignments"],
              parsed(R"({"TOP":"Newcomer","JUNGLE":"LeeSin","MID":"Syndra","ADC":"Caitlyn","SUPPORT":"Nautilus"})"));
    EXPECT_EQ(context["enemyHero"], "Syndra");
}

// As where nobody chose a lane before the match
struct MatchWithoutLanes : testing::Test {
    // Clears the lanes on both sides, the session's selected fields and the game's positions,
    // since either would be enough to place the players. The members declared further down are
    // ready before this body runs.
    MatchWithoutLanes() {
        Json session = test::story_session();
        for (const char* team : {"teamOne", "teamTwo"})
            for (Json& player : session.member("gameData").member(team).items())
                for (const char* key : {"selectedPosition", "selectedRole"}) player.set(key, "");
        tell_of_match(bridge, std::move(session));
        for (Json& player : game.member("allPlayers").items()) player.set("position", "");
    }
    // Gives the player at this place Smite as the second spell and drops the other spells.
    void take_smite(std::size_t place) {
        game.member("allPlayers")
            .item(place)
            .set("summonerSpells", parsed(R"({"summonerSpellTwo": {"displayName": "Smite"}})"));
    }
    // A missing lane must not cost a player: both teams stay at five in the context itself and in
    // its matchContext.
    static void expect_all_players(const Json& context) {
        for (const char* team : {"myTeam", "enemyTeam"}) EXPECT_EQ(context[team].size(), 5u) << team;
        for (const char* team : {"ally", "enemy"}) EXPECT_EQ(context["matchContext"]["teams"][team].size(), 5u) << team;
    }

    bridge::BridgeState bridge;
    Json game = test::story_at(200);
    // The same place as the puuid in tell_of_match; the two have to agree, or Smite would go to
    // somebody other than the user.
    const std::size_t me = 2;
};

TEST_F(MatchWithoutLanes, SmiteMakesAJunglerButNoLineUp) {
    take_smite(me);
    const LcuCycleResult cycle = run_lcu_cycle(bridge, live_match(game));
    EXPECT_EQ(cycle.role, MatchRole::jungle);
    // Smite settles the user's role, but nine players remain without a lane, too little for a
    // snapshot.
    EXPECT_TRUE(build_lcu_live_snapshot(cycle.match).is_null());
    expect_all_players(cycle.context);
    // The field is left out altogether instead of naming the jungle alone.
    EXPECT_FALSE(cycle.context.contains("myLaneAssignments"));
}

TEST_F(MatchWithoutLanes, SomePositionsFillGapsAndReplaceNobody) {
    const Json told = test::story_at(200);
    // Stops before the last player, who stays without a position.
    for (std::size_t place = 0; place < 9; ++place)
        game.member("allPlayers").item(place).set("position", told["allPlayers"][place]["position"]);
    const LcuCycleResult cycle = run_lcu_cycle(bridge, live_match(game));
    EXPECT_EQ(cycle.role, MatchRole::mid);
    expect_all_players(cycle.context);
    EXPECT_EQ(cycle.context["enemyHero"], "Syndra");
    // SUPPORT is missing because nobody guesses the last lane from the four others, though the
    // player is still among the five counted above.
    EXPECT_EQ(cycle.context["enemyLaneAssignments"],
              parsed(R"({"TOP":"Darius","JUNGLE":"LeeSin","MID":"Syndra","ADC":"Caitlyn"})"));
}

TEST(LcuCycle, TheUsersCorrectionDecidesTheRole) {
    bridge::BridgeState bridge;
    EXPECT_EQ(run_lcu_cycle(bridge, {}).role, MatchRole::unknown);
    EXPECT_EQ(run_lcu_cycle(bridge, live_match(full_match())).role, MatchRole::mid);

    // The same bridge serves the whole test, and each assignment replaces the earlier corrections.
    bridge.area<bridge::DraftChoices>().lock()->lane_correction =
        parsed(R"({"myLaneAssignments": {"SUPPORT": "Ahri"}})");
    const LcuCycleResult corrected = run_lcu_cycle(bridge, live_match(full_match()));
    EXPECT_EQ(corrected.role, MatchRole::support);
    // The corrections are passed on with their source, so a reader of the context can tell why the
    // lane differs from the game's.
    EXPECT_EQ(corrected.context["laneCorrectionsSource"], Json("user_corrections"));
    EXPECT_EQ(corrected.context["laneCorrections"]["myLaneAssignments"]["SUPPORT"], Json("Ahri"));

    bridge.area<bridge::DraftChoices>().lock()->lane_correction =
        parsed(R"({"myLaneAssignments": {"SUPPORT": "Ahri", "TOP": "Ahri"}})");
    // Ahri can't be in two lanes, and a contradiction gives no role rather than falling back to
    // the game's mid.
    EXPECT_EQ(run_lcu_cycle(bridge, live_match(full_match())).role, MatchRole::unknown);
}

TEST(LcuCycle, InPracticeSmiteMakesAJungler) {
    bridge::BridgeState bridge;
    // Makes a game of one player without a position, found by the summoner name, so that only the
    // spell and the mode can decide the role.
    auto practice = [](std::string_view name, std::string_view mode) {
        Json player = Json::object({{"summonerName", "Foo"}, {"championName", "Vi"}, {"team", "ORDER"}});
        player.set("summonerSpells", Json::object({{"summonerSpellTwo", Json::object({{"displayName", name}})}}));
        return Json::object({{"activePlayer", Json::object({{"summonerName", "Foo"}})},
                             {"allPlayers", Json::array({player})},
                             {"gameData", Json::object({{"gameMode", mode}, {"mapNumber", 11}})}});
    };
    // Case doesn't matter for the spell's name, and the Chinese name in the next check counts as
    // well.
    EXPECT_EQ(run_lcu_cycle(bridge, live_match(practice("SMITE", "PRACTICETOOL"))).role, MatchRole::jungle);
    EXPECT_EQ(run_lcu_cycle(bridge, live_match(practice("惩戒", "CLASSIC"))).role, MatchRole::jungle);
    EXPECT_EQ(run_lcu_cycle(bridge, live_match(practice("Flash", "PRACTICETOOL"))).role, MatchRole::unknown);
    // The mode matters as much as the spell: in ARAM the same Smite makes no jungler.
    EXPECT_EQ(run_lcu_cycle(bridge, live_match(practice("Smite", "ARAM"))).role, MatchRole::unknown);
}

}
}
