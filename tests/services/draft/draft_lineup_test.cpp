/*
 * Feeds small champion select sessions to the functions that make sense of a draft.
 * draft_team_context settles who plays what and where, correct_lanes applies the player's own
 * corrections, and the public view tells whose turn it is; the analysis key joins such facts into
 * one text that names a question. For a match that is already running, build_selected_context
 * rebuilds a similar session from the client's data, and local_player_selected_context reads the
 * player back out of it.
 */
#include "services/draft/draft_lineup.hpp"
#include <gmock/gmock.h>
#include "services/draft/analysis_key.hpp"
#include "services/draft/draft_champions.hpp"
#include "services/draft/lane_corrections.hpp"
#include "services/draft/public_draft_view.hpp"
#include "services/draft/selected_player.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"

namespace tarnivel::draft {
namespace {

using testing::ElementsAre;

// Puts champions first and lanes after them, with a blank behind each, which is why the expected
// texts end in one.
std::string shown(const TeamLanes& team) {
    std::string text;
    for (const std::string& champion : team.champions) text += champion + " ";
    for (const auto& [role, champion] : team.roles) text += fmt::format("{}={} ", role, champion);
    return text;
}

TEST(DraftLineup, SettlesActionsAndTeams) {
    struct Case {
        const char* what;
        const char* session;
        const char* allies;
    };
    // In the first case cell 0 picked 103 but the team has 238 there, so MID is 238, while the
    // champions keep the order of the actions. In the third, bottom and ADC are the same lane: 51
    // takes it from 22, yet both stay in the list.
    const Case cases[] = {
        {"champions that were swapped belong to the cell that the team says",
         R"({"myTeam":[{"cellId":0,"championId":238,"assignedPosition":"middle"},
                       {"cellId":1,"championId":103,"assignedPosition":"top"}],
             "actions":[[{"type":"pick","completed":true,"actorCellId":0,"championId":103},
                         {"type":"pick","completed":true,"actorCellId":1,"championId":238}]]})",
         "103 238 MID=238 TOP=103 "},
        {"a team that names somebody else makes the lanes unknown",
         R"({"myTeam":[{"cellId":0,"championId":1,"assignedPosition":"middle"}],
             "actions":[{"type":"pick","completed":true,"actorCellId":0,"championId":103}]})",
         "103 "},
        {"without actions the team counts, and the later of two in one lane",
         R"({"myTeam":[{"cellId":0,"championId":22,"assignedPosition":"bottom"},
                       {"cellId":1,"championId":51,"assignedPosition":"ADC"}]})",
         "22 51 ADC=51 "},
        {"somebody who only means to pick isn't there yet",
         R"({"myTeam":[{"cellId":0,"championId":22}],"actions":[[{"type":"pick","isInProgress":true,"actorCellId":0,
             "championId":22}]]})",
         ""},
    };
    for (const Case& c : cases) EXPECT_EQ(shown(draft_team_context(parsed(c.session)).allies), c.allies) << c.what;
}

// The enemies are listed backwards, from cell 9 with champion 20 to cell 5 with champion 24. The
// only pick names champion 1, which neither team has, so the actions alone could not give the
// enemies.
std::string custom_game(const char* phase, bool is_done) {
    std::string allies, enemies;
    for (int cell = 0; cell < 5; ++cell) {
        allies += fmt::format(R"({}{{"cellId":{},"championId":{}}})", cell ? "," : "", cell, 10 + cell);
        enemies += fmt::format(R"({}{{"cellId":{},"championId":{}}})", cell ? "," : "", 9 - cell, 20 + cell);
    }
    // fmt writes a bool as true or false, which is valid JSON as it stands.
    return fmt::format(R"({{"isCustomGame":true,"timer":{{"phase":"{}"}},"localPlayerCellId":2,"myTeam":[{}],
        "theirTeam":[{}],"actions":[[{{"type":"pick","completed":{},"actorCellId":0,"championId":1}}]]}})",
                       phase, allies, enemies, is_done);
}

TEST(DraftLineup, TrustsTheTeamsAtTheEndOfACustomDraft) {
    const auto enemies = [](const std::string& session) {
        return draft_team_context(parsed(session)).enemies.champions;
    };
    // The order follows the cells and not the list, so cell 5 with champion 24 comes first.
    EXPECT_THAT(enemies(custom_game("GAME_STARTING", true)), ElementsAre("24", "23", "22", "21", "20"));
    // The teams count only when both hold: the game is starting and the pick is completed.
    EXPECT_TRUE(enemies(custom_game("GAME_STARTING", false)).empty());
    EXPECT_TRUE(enemies(custom_game("BAN_PICK", true)).empty());
}

TEST(DraftLineup, ReadsBansAndChampions) {
    // A key of None gives way to the number, and so does a name with an apostrophe below. Zero and
    // negative numbers are no champion.
    EXPECT_EQ(team_member_champion_text(parsed(R"({"championKey":"None","championId":266})")), "266");
    EXPECT_EQ(team_member_champion_text(parsed(R"({"championKey":"Kai'Sa","id":"145"})")), "145");
    EXPECT_EQ(team_member_champion_text(parsed(R"({"key":"-5","championId":0})")), std::nullopt);
    // The type is read in either case and the unfinished ban of 8 is left out. Champion 7 is both
    // in the actions and in the list but appears once, 0 is dropped, and the order is that of
    // text, with 11 before 7.
    EXPECT_THAT(draft_bans(parsed(R"({"actions":[[{"type":"BAN","completed":true,"championId":7},
        {"type":"ban","completed":false,"championId":8}]],"bans":{"myTeamBans":[7,0],"theirTeamBans":["Zed",11]}})")),
                ElementsAre("11", "7", "Zed"));
}

// Two of the ten let theirs pass: those actions are the third and fourth, and have no champion.
TEST(DraftLineup, ABanThatWasLetPassTakesNobodyAway) {
    const Json draft = test::story_draft();
    // Sorted as text too, so 53 stands between 517 and 555.
    EXPECT_THAT(draft_bans(draft), ElementsAre("121", "141", "157", "238", "350", "517", "53", "555"));
    EXPECT_EQ(public_draft_actions(draft).size(), 18u) << "eight bans and ten picks";
}

TEST(DraftLineup, ACorrectedChampionLeavesHisLane) {
    DraftTeams teams;
    teams.allies.roles = {{"TOP", "Garen"}, {"MID", "Ahri"}, {"ADC", "Jinx"}};
    // Garen moves from TOP to MID and takes Ahri's place there. TOP is left empty, since he can't
    // be in two lanes, and the empty champion and the unknown lane x change nothing.
    correct_lanes(teams, parsed(R"({"myLaneAssignments":{"mid":"Garen","UTILITY":"","x":"Ashe"}})"));
    EXPECT_EQ(json_of(teams.allies.roles), parsed(R"({"ADC":"Jinx","MID":"Garen"})"));
}

TEST(PublicDraftView, TellsWhoseTurnItIs) {
    struct Case {
        const char* actions;
        const char* expected;
    };
    // The turn index counts groups from 1, the empty ones too, so the third group gives 3.
    // isAllyAction outweighs the cell: cell 0 is an ally's, yet the side is ENEMY. A ban and a
    // pick at once leave the type unknown but not the side. With nothing in progress the timer's
    // phase is used and there is no turn index.
    const Case cases[] = {
        {R"([[],[],[{"type":"ban","isInProgress":true,"actorCellId":0},{"type":"ban","isInProgress":true,"actorCellId":5}]])",
         R"({"phase":"BAN","action_type":"BAN","next_side":"BOTH","active_action_count":2,"turn_index":3})"},
        {R"([[{"type":" Pick ","isInProgress":true,"isAllyAction":false,"actorCellId":0}]])",
         R"({"phase":"PICK","action_type":"PICK","next_side":"ENEMY","active_action_count":1,"turn_index":1})"},
        {R"([[{"type":"ban","isInProgress":true,"actorCellId":0},{"type":"pick","isInProgress":true,"actorCellId":0}]])",
         R"({"phase":"UNKNOWN","action_type":"UNKNOWN","next_side":"ALLY","active_action_count":2,"turn_index":1})"},
        {"[]",
         R"({"phase":"FINALIZATION","action_type":"FINALIZATION","next_side":"UNKNOWN","active_action_count":0})"},
    };
    for (const Case& c : cases) {
        Json session =
            parsed(R"({"myTeam":[{"cellId":0}],"theirTeam":[{"cellId":5}],"timer":{"phase":"FINALIZATION"}})");
        session.set("actions", parsed(c.actions));
        EXPECT_EQ(build_public_draft_view(session), parsed(c.expected)) << c.actions;
    }
}

// The player's action is in the second group, hence the 2. Its own champion comes before the
// team's intent of 99, a completed pick keeps the turn but has no champion pending, and without an
// action the intent counts for nothing.
TEST(PublicDraftView, KnowsThePlayersPendingPick) {
    const auto pick = [](const char* own_action) {
        return draft_local_player_pick(parsed(fmt::format(
            R"({{"localPlayerCellId":3,"myTeam":[{{"cellId":1}},{{"cellId":3,"championPickIntent":99}}],"actions":[
                [{{"type":"pick","actorCellId":1}}],[{{"type":"pick","actorCellId":3{}}}]]}})",
            own_action)));
    };
    EXPECT_EQ(pick(""), (PendingPick{2, 99}));
    EXPECT_EQ(pick(R"(,"championId":64)"), (PendingPick{2, 64}));
    EXPECT_EQ(pick(R"(,"championId":64,"completed":true)"), (PendingPick{2, {}}));
    EXPECT_EQ(
        draft_local_player_pick(parsed(R"({"localPlayerCellId":3,"myTeam":[{"cellId":3,"championPickIntent":9}]})")),
        PendingPick());
}

TEST(PublicDraftView, ARevisionDoesntDependOnThePreview) {
    // The preview part is cut off and the blanks at the ends are trimmed, so both texts come down
    // to a|b. If nothing is left, there is no hash.
    EXPECT_EQ(public_draft_revision_hash(" a|b |preview:x"), public_draft_revision_hash("a|b"));
    EXPECT_EQ(public_draft_revision_hash("a|b")->size(), 19u);
    EXPECT_EQ(public_draft_revision_hash("|preview:x"), std::nullopt);
}

TEST(AnalysisKey, IsTheSameForTheSameQuestion) {
    const Json session = parsed(R"({"localPlayerCellId":0,"actions":[
        {"type":"pick","completed":true,"actorCellId":0,"championId":103},
        {"type":"pick","completed":true,"actorCellId":1,"championId":11}],
        "myTeam":[{"cellId":0,"championId":103,"assignedPosition":"middle"},{"cellId":1,"championId":11}]})");
    const Json correction;
    const std::string key =
        strategy_request_fingerprint({session, "  ", "balanced", correction, true}, MatchupPreview::left_out);
    // Compares the whole text, so a part that is added, dropped or moved shows up here. The blanks
    // passed in do not reach the key, the position middle becomes MID, and with no action in
    // progress and no timer the phase is unknown.
    EXPECT_EQ(
        key,
        R"(103,11|||MID=103||MID|balanced||{"action_type":"UNKNOWN","active_action_count":0,)"
        R"("next_side":"UNKNOWN","phase":"UNKNOWN"}|profile:true|selected:["103","MID"]|ingame:false|preview:null)");
}

TEST(SelectedPlayer, RebuildsTheLineupOfARunningMatch) {
    const char* roles[] = {"TOP", "JUNGLE", "MID", "BOTTOM", "UTILITY"};
    Json allies = Json::array(), enemies = Json::array();
    for (int i = 0; i < 5; ++i) {
        allies.push(Json::object({{"role", roles[i]}, {"championId", 10 + i}}));
        enemies.push(Json::object({{"role", roles[i]}, {"championId", 20 + i}}));
    }
    // The focus has champion 13, which is the fourth ally in the BOTTOM lane. ADC must be
    // understood as the same lane for the two to agree.
    Json client = parsed(R"({"laneAuthority":"official_in_game","matchContext":{"match":{"source":"official_in_game"},
        "quality":{"identityBound":true},"focus":{"puuid":"ME","role":"ADC","championId":13}}})");
    client.member("matchContext").set("teams", Json::object({{"ally", allies}, {"enemy", enemies}}));
    // The ID differs from the focus in case and blanks only, and still has to match.
    const Json me = parsed(R"({"puuid":" me "})");

    const Json context = build_selected_context(client, me);
    // Allies get the cells 0 to 4 in the order of their lanes and enemies go on from 5, so the
    // fourth ally sits in cell 3.
    EXPECT_EQ(context["localPlayerCellId"], 3);
    EXPECT_EQ(context["theirTeam"][0], parsed(R"({"cellId":5,"championKey":"20","assignedPosition":"TOP"})"));
    const auto own = local_player_selected_context(context);
    ASSERT_TRUE(own);
    EXPECT_EQ(own->champion, "13");
    EXPECT_EQ(own->role, "ADC");

    EXPECT_TRUE(build_selected_context(client, parsed(R"({"puuid":"you"})")).is_null());
    // Either change alone must give no context: lanes that rest on champion select, or a match
    // context that is empty.
    const std::pair<const char*, Json> spoilers[] = {{"laneAuthority", "champ_select_assigned_position"},
                                                     {"matchContext", Json::object()}};
    for (const auto& [name, value] : spoilers) {
        Json spoiled = client;
        spoiled.set(name, value);
        EXPECT_TRUE(build_selected_context(spoiled, me).is_null()) << name;
    }
    // Spoils the client data itself and no copy, so it has to come last.
    client.member("matchContext").member("teams").member("enemy").item(1).set("role", "TOP");
    EXPECT_TRUE(build_selected_context(client, me).is_null()) << "two in one lane";
}

TEST(SelectedPlayer, PicksFirstOnlyWhileHeHasNobody) {
    // The view is given by hand and stays the same throughout, so the results differ only by the
    // session and the chosen role.
    const Json view = parsed(R"({"action_type":"PICK","next_side":"ALLY","active_action_count":1})");
    const Json session = parsed(R"({"gamePhase":"ChampSelect","localPlayerCellId":4,
        "myTeam":[{"cellId":4,"assignedPosition":"utility"}],"actions":[[{"type":"pick","isInProgress":true}]]})");
    EXPECT_EQ(build_first_pick_context(session, {}, view)["role"], "SUPPORT");
    // The chosen role goes before the assigned one, utility. A role that isn't written as
    // expected, like the small top below, gives nothing at all and does not fall back to the
    // assigned one.
    EXPECT_EQ(build_first_pick_context(session, "TOP", view)["roleSource"], "user_selection");
    EXPECT_TRUE(build_first_pick_context(session, "top", view).is_null());
    Json picked = session;
    // Cell 4 now has a champion, so there is no first pick left even though the view still says
    // that his side is picking.
    picked.set("actions", parsed(R"([{"type":"pick","completed":true,"actorCellId":4,"championId":1}])"));
    EXPECT_TRUE(build_first_pick_context(picked, {}, view).is_null());
}

}
}
