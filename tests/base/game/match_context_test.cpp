/*
 * Checks the contexts made before and during a game: one function reads a champ select session and
 * binds the local cell, the other reads a running game and binds an account. Both number the
 * players of each side, choose a focus and report the quality of what they found. The lane
 * opponent depends on the focus and its role, so a failure there also shows in the opponent's
 * reason. Two helpers build running games and shorten teams to comparable texts.
 */
#include "base/game/match_context.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

Json game(std::string_view team_one, std::string_view team_two, std::string_view more = "") {
    // Doubled braces stand for single ones in the format. The extra members are put right behind
    // teamTwo, so they have to start with a comma.
    return parsed(fmt::format(R"({{"gameData":{{"gameId":7,"queue":{{"id":420}},"teamOne":{},"teamTwo":{}{}}}}})",
                              team_one, team_two, more));
}

std::string slots(const Json& team) {
    std::string text;
    // A puuid that isn't a text shows as "-", and an empty one as nothing. The team's number is
    // read without a check, so every entry has to have one.
    for (const Json& entry : team.items())
        text += fmt::format("{}:{}@{} ", *entry["slot"].as_text(), entry["puuid"].as_text().value_or("-"),
                            *entry["teamId"].as_i64());
    return text;
}

TEST(MatchContext, BindsTheLocalCellInChampSelect) {
    // The local cell 3 belongs to the second ally, so the focus is A2; cell numbers and slots are
    // separate counts.
    const Json context = build_draft_match_context(parsed(R"({"gameId":"7","localPlayerCellId":3,
        "myTeam":[{"cellId":1,"assignedPosition":"top"},{"cellId":3,"assignedPosition":"middle","championId":103}],
        "theirTeam":[{"cellId":5,"assignedPosition":"middle","championId":"1","championName":"Annie"}]})"));
    EXPECT_EQ(context["match"], parsed(R"({"gameId":7,"queueId":0,"source":"draft_assigned"})"));
    EXPECT_EQ(context["laneAuthority"], "draft_assigned");
    EXPECT_EQ(context["focus"], parsed(R"({"slot":"A2","participantId":null,"puuid":null,"role":"MID",
        "roleConfidence":0.96,"roleField":"assignedPosition","roleSource":"champ_select",
        "roleAuthority":"draft_assigned","championId":103,"championKey":null,"roleUsable":true,
        "bindingReason":"local_slot"})"));
    // The champion's number was sent as the text "1", and the key is taken from championName, as
    // this entry has no championKey.
    EXPECT_EQ(context["laneOpponent"], parsed(R"({"slot":"E1","participantId":null,"championId":1,"championKey":"Annie",
        "role":"MID","bindingReason":"same_role_unique"})"));
    // Three roles are bound: TOP and MID for the allies and MID for the enemy. A role counts as
    // missing in the joint list when either side lacks it, so TOP is there although an ally has
    // it.
    EXPECT_EQ(context["quality"], parsed(R"({"identityBound":true,"focusRoleUsable":true,
        "minimumPersonalRoleConfidence":0.82,"roleBoundCount":3,"laneOpponentBound":true,
        "missingRoles":["TOP","JUNGLE","ADC","SUPPORT"],"missingAllyRoles":["JUNGLE","ADC","SUPPORT"],
        "missingEnemyRoles":["TOP","JUNGLE","ADC","SUPPORT"],"duplicateAllyRoles":[],"duplicateEnemyRoles":[],
        "warnings":["role_set_incomplete"]})"));
    EXPECT_EQ(context["teams"]["ally"][1]["cellId"], 3);
}

TEST(MatchContext, SaysWhyAnOpponentIsMissing) {
    struct Case {
        const char *name, *session, *reason, *role;
    };
    // Each row fails one step later or otherwise: no focus, a focus without an enemy in his role,
    // a focus without a role, and two enemies in his role. If no cell matches, the first ally
    // becomes the focus. The last row also shows that enemyTeam is read like theirTeam.
    const Case cases[] = {
        {"nobody", "{}", "focus_identity_unresolved", "UNKNOWN"},
        {"no enemies; the first ally is the focus", R"({"localPlayerCellId":9,"myTeam":[{"assignedPosition":"top"}]})",
         "missing_same_role_enemy", "TOP"},
        {"no role", R"({"myTeam":[{"assignedPosition":""}]})", "focus_role_below_quality_gate", "UNKNOWN"},
        {"two enemies under the other name",
         R"({"myTeam":[{"assignedPosition":"top"}],"enemyTeam":[{"assignedPosition":"top"},{"assignedPosition":"top"}]})",
         "ambiguous_same_role_enemy", "TOP"},
    };
    for (const Case& c : cases) {
        const Json context = build_draft_match_context(parsed(c.session));
        EXPECT_EQ(context["laneOpponent"]["bindingReason"], c.reason) << c.name;
        EXPECT_EQ(context["laneOpponent"]["role"], c.role) << c.name;
        EXPECT_EQ(context["quality"]["laneOpponentBound"], false) << c.name;
    }
}

TEST(MatchContext, PicksTheBottomDuo) {
    // Two allies have the support role and none has the carry's, so one side shows both failures:
    // ambiguous for the first and missing for the second.
    const Json context = build_draft_match_context(parsed(R"({"myTeam":[{"assignedPosition":"utility","puuid":"p"},
        {"assignedPosition":"utility"}],"theirTeam":[{"assignedPosition":"bottom","championId":22}]})"));
    const Json& duo = context["botDuo"];
    EXPECT_EQ(duo["ally"]["support"]["bindingReason"], "ambiguous_role");
    EXPECT_EQ(duo["ally"]["adc"]["bindingReason"], "missing_role");
    // The whole object is compared, so a role that was found must not carry a bindingReason.
    EXPECT_EQ(duo["enemy"]["adc"], parsed(R"({"slot":"E1","participantId":null,"puuid":null,"championId":22,
        "championKey":null,"role":"ADC"})"));
    EXPECT_EQ(duo["complete"], false);
    // The order of the warnings counts here, as arrays are compared place by place.
    EXPECT_EQ(context["quality"]["warnings"],
              parsed(R"(["focus_role_below_quality_gate","role_set_incomplete","role_set_ambiguous"])"));
}

TEST(MatchContext, BindsTheAccountInTheRunningGame) {
    struct Case {
        const char *name, *one, *two, *puuid, *ally, *focus;
    };
    // The account is compared without outer spaces and case. When it plays in the second team,
    // that team becomes the allies and keeps its number 200. An account found in both teams is
    // bound to neither, and the first team then serves as the allies. An empty account must not
    // match a player whose puuid is empty too.
    const Case cases[] = {
        {"first team", R"([{"puuid":"a"},{"puuid":"Me"}])", R"([{"puuid":"b"}])", " ME ", "A1:a@100 A2:Me@100 ", "A2"},
        {"second team", R"([{"puuid":"a"}])", R"([{"puuid":"b"},{"puuid":"me"}])", "me", "A1:b@200 A2:me@200 ", "A2"},
        {"twice", R"([{"puuid":"me"}])", R"([{"puuid":"me"}])", "me", "A1:me@100 ", nullptr},
        {"unknown account", R"([{"puuid":""}])", "[]", "", "A1:@100 ", nullptr},
        {"hidden players", R"([{"puuid":"00000000-0000-0000-0000-000000000000"}])", "null",
         "00000000-0000-0000-0000-000000000000", "A1:00000000-0000-0000-0000-000000000000@100 ", nullptr},
    };
    for (const Case& c : cases) {
        const Json context = build_live_match_context(game(c.one, c.two), c.puuid);
        EXPECT_EQ(slots(context["teams"]["ally"]), c.ally) << c.name;
        // A null pointer in the row stands for a focus whose slot is null.
        EXPECT_EQ(context["focus"]["slot"], c.focus ? Json(c.focus) : Json()) << c.name;
        EXPECT_EQ(context["quality"]["identityBound"], c.focus != nullptr) << c.name;
    }
}

// The player x has made no selection and so drops out, and the slots are numbered after that: b
// moves from A3 to A2. The account "me" is among the selections but in neither team, and it isn't
// added.
TEST(MatchContext, KeepsOnlyThePlayingPlayersOfAnArenaGame) {
    const char* team = R"([{"puuid":"a"},{"puuid":"x"},{"puuid":"b"}])";
    const char* selections = R"(,"playerChampionSelections":[{"puuid":"A"},{"puuid":"b"},{"puuid":"me"}])";
    const auto allies = [&](std::string more) {
        return slots(build_live_match_context(game(team, "[]", selections + more), "me")["teams"]["ally"]);
    };
    // The mode is recognised in lower case too. In any other mode, as below, selections don't thin
    // out the teams.
    EXPECT_EQ(allies(R"(,"gameMode":"cherry")"), "A1:a@100 A2:b@100 ");
    EXPECT_EQ(allies(R"(,"gameMode":"CLASSIC")"), "A1:a@100 A2:x@100 A3:b@100 ");
}

TEST(MatchContext, TakesAMissingChampionFromTheSelections) {
    struct Case {
        const char* selections;
        Json expected;
    };
    // In the first row the account has two selections, 103 as a number and as a text, which agree.
    // In the second they contradict each other, so neither is taken, and a 0 is no champion at
    // all.
    const Case cases[] = {
        {R"([{"puuid":"A","championId":103},{"puuid":"a","championId":"103"},{"puuid":"b","championId":1}])", 103},
        {R"([{"puuid":"a","championId":103},{"puuid":"a","championId":1}])", {}},
        {R"([{"puuid":"a","championId":0}])", {}},
    };
    for (const Case& c : cases) {
        // The player's own championId of 0 counts as missing, which is why the selections are
        // asked.
        const Json session = game(R"([{"puuid":"a","championId":0}])", "[]",
                                  std::string(R"(,"playerChampionSelections":)") + c.selections);
        EXPECT_EQ(build_live_match_context(session, "")["teams"]["ally"][0]["championId"], c.expected) << c.selections;
    }
}

TEST(MatchContext, TakesOnlyChampionKeys) {
    struct Case {
        const char* member;
        Json expected;
    };
    // A plain word such as General is refused although it looks like a key. A championKey that is
    // present but null keeps championName from being asked, so Ahri isn't taken. Display names
    // with an apostrophe and numbers are no keys either.
    const Case cases[] = {
        {R"("championKey":" MonkeyKing ")", "MonkeyKing"},
        {R"("championKey":"General")", {}},
        {R"("championKey":null,"championName":"Ahri")", {}},
        {R"("championName":"Kai'Sa")", {}},
        {R"("championName":"0")", {}},
    };
    for (const Case& c : cases) {
        // Of the three braces on each side, two make a literal one and the third belongs to the
        // placeholder.
        const Json context = build_draft_match_context(parsed(fmt::format(R"({{"myTeam":[{{{}}}]}})", c.member)));
        EXPECT_EQ(context["focus"]["championKey"], c.expected) << c.member;
    }
}

TEST(MatchContext, ASupposedLaneIsNeverUsable) {
    struct Case {
        const char* entry;
        bool expected;
    };
    // A confidence of exactly 0.82 is enough and 0.8199 isn't. The field lane is refused even at
    // full confidence, and so is an unknown role.
    const Case cases[] = {
        {R"({"role":"MID","roleConfidence":0.82,"roleField":"selectedRole"})", true},
        {R"({"role":"MID","roleConfidence":0.8199,"roleField":"selectedRole"})", false},
        {R"({"role":"MID","roleConfidence":1.0,"roleField":"lane"})", false},
        {R"({"role":"UNKNOWN","roleConfidence":1.0,"roleField":"position"})", false},
    };
    for (const Case& c : cases) EXPECT_EQ(role_usable(parsed(c.entry)), c.expected) << c.entry;
}

}
}
