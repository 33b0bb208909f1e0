/*
 * Checks who is in the roster for champion select and for a running game, and who may be looked
 * up. Sessions are turned into rosters whose players are flattened to one line of text, so a case
 * compares slot, reason, puuid, champion and position together. A "-" marks a player whose puuid
 * is withheld. The last test covers which queue number a session stands for.
 */
#include "services/lcu/inspector/roster.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "support/parsed.hpp"

namespace tarnivel::lcu {
namespace {

using testing::ElementsAre;

// "ally-0 self a-1 266 top"
std::vector<std::string> described(const InspectorRoster& roster) {
    std::vector<std::string> players;
    for (const RosterPlayer& player : roster.players)
        players.push_back(fmt::format("{} {} {} {} {}", player.slot, player.visibilityReason,
                                      player.puuid.value_or("-"), player.championId, player.assignedPosition));
    return players;
}

TEST(ChampSelectRoster, TellsWhoMayBeLookedUp) {
    // The odd entries matter: puuids in other case, a puuid of zeros, numbers as text and a 7 in
    // place of an enemy. A championId of 0 is kept although a pick intent is there; the intent
    // counts where championId is missing.
    const Json session = parsed(R"({
        "myTeam": [
            {"puuid":" A-1 ","championId":0,"championPickIntent":5,"assignedPosition":" top "},
            {"puuid":"0000-0000","championId":"157"},
            {"puuid":"b-2","nameVisibilityType":" visible ","championPickIntent":" +7 "},
            {"puuid":"B-2","nameVisibilityType":"VISIBLE"},
            {"puuid":"c-3"},
            {"puuid":"d-4","nameVisibilityType":"VISIBLE","obfuscatedPuuid":"x-9"}],
        "theirTeam": [{"puuid":"e-5","nameVisibilityType":"VISIBLE","championId":103}, 7]})");
    const InspectorRoster normal = build_champ_select_roster(session, 400, "a-1");
    EXPECT_THAT(described(normal),
                ElementsAre("ally-0 self A-1 0 top", "ally-1 anonymous - 157 ", "ally-2 visible b-2 7 ",
                            "ally-3 visible B-2 0 ", "ally-4 not_visible - 0 ", "ally-5 obfuscated - 0 ",
                            "enemy-0 visible e-5 103 ", "enemy-1 anonymous - 0 "));
    // b-2 and B-2 are the same player, so the first spelling is kept and he is looked up once.
    EXPECT_THAT(normal.queryable_puuids, ElementsAre("A-1", "b-2", "e-5"));
    // The key says "hidden" where a puuid is withheld, so it gives none away but still changes
    // with the champion.
    EXPECT_TRUE(normal.key.starts_with("400|ally-0:A-1:0:top|ally-1:hidden:157:|")) << normal.key;

    // In ranked games enemies stay unknown, but the player is never hidden from himself.
    EXPECT_EQ(described(build_champ_select_roster(session, 420, "a-1"))[6], "enemy-0 queue_hidden - 103 ");
    EXPECT_EQ(described(build_champ_select_roster(session, 420, "e-5"))[6], "enemy-0 self e-5 103 ");
    // A team that is an object and not a list gives an empty roster.
    EXPECT_TRUE(build_champ_select_roster(parsed(R"({"myTeam":{}})"), 420, "a-1").players.empty());
}

TEST(LiveGameRoster, PutsThePlayersTeamFirst) {
    // A blank selectedPosition gives way to selectedRole, hence SOLO.
    const char* one = R"([{"puuid":"a-1","championId":1,"selectedPosition":" ","selectedRole":"SOLO"}])";
    const char* two = R"([{"puuid":"b-2","selectedPosition":"TOP"},{"puuid":"c-3","nameVisibilityType":"HIDDEN"}])";
    // The two selections for b-2 agree on 2 once case and text are set aside. Those for c-3 say 3
    // and 4, and the player ends up with champion 0.
    const char* selections =
        R"([{"puuid":"B-2","championId":2},{"puuid":"b-2","championId":"2"},{"puuid":"c-3","championId":3},
            {"puuid":"c-3","championId":4}])";
    auto session = [&](std::string_view first, std::string_view second) {
        // The outer queueId of 9 is there to be passed over: the roster must take 420 from the
        // game data.
        return parsed(fmt::format(R"({{"queueId":9,"gameData":{{"queue":{{"id":420}},"teamOne":{},"teamTwo":{},
                                     "playerChampionSelections":{}}}}})",
                                  first, second, selections));
    };
    struct Case {
        const char* name;
        Json session;
        std::optional<std::string> local_puuid;
        std::vector<std::string> players;
    };
    const std::string first = "visible a-1 1 SOLO", second = "visible b-2 2 TOP", third = "not_visible - 0 ";
    // With two teams the local player decides which one is the allies, so being in neither, in
    // both or unknown leaves the roster empty. With one team alone there is nothing to decide, and
    // it keeps its side: the first is ally, the second enemy.
    const Case cases[] = {
        {"in the second team",
         session(one, two),
         "B-2",
         {"ally-0 self b-2 2 TOP", "ally-1 " + third, "enemy-0 " + first}},
        {"in neither", session(one, two), "x", {}},
        {"unknown player", session(one, two), {}, {}},
        {"in both", session(one, one), "a-1", {}},
        {"one team alone", session(one, "[]"), "x", {"ally-0 " + first}},
        {"the other team alone", session("[]", two), {}, {"enemy-0 " + second, "enemy-1 " + third}},
    };
    for (const Case& c : cases) {
        const InspectorRoster roster = build_live_game_roster(c.session, c.local_puuid);
        EXPECT_EQ(described(roster), c.players) << c.name;
        EXPECT_EQ(roster.queueId, 420) << c.name;
        // Compares two truths: the key ends in "unbound" exactly when the roster has no players.
        EXPECT_EQ(roster.key == "live|420|unbound", c.players.empty()) << roster.key;
    }
}

TEST(ChampSelectRoster, FindsTheQueue) {
    bridge::BridgeState state;
    // The bridge's own queue is the last resort, with a number that no session contains.
    state.inner.lock()->queue_id = 430;
    // A null queueId lets the search go on to the game data and then to the queue. A queueId of 0
    // ends it, so the answer is the bridge's 430 and not the 450 beside it.
    const std::pair<const char*, std::int64_t> cases[] = {
        {R"({"queueId":"420"})", 420},
        {R"({"queueId":null,"gameData":{"queue":{"id":440}},"queue":{"id":450}})", 440},
        {R"({"queue":{"id":450}})", 450},
        {R"({"queueId":0,"queue":{"id":450}})", 430},
        {"{}", 430},
    };
    for (const auto& [session, queue] : cases)
        EXPECT_EQ(champ_select_queue_id(parsed(session), state), queue) << session;
}

}
}
