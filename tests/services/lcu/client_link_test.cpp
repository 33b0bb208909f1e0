#include "services/lcu/client_link.hpp"
#include <gmock/gmock.h>
#include "services/lcu/client_http.hpp"
#include "services/lcu/running_link.hpp"
#include "support/league_client/scripted_league_client.hpp"

namespace tarnivel::lcu {
namespace {

using test::ScriptedLeagueClient;
using testing::IsSupersetOf;

constexpr std::string_view subscription = R"(frame [5,"OnJsonApiEvent"])";

Json parse(std::string_view text) { return *parse_json(text); }

auto has(std::string key, Json value) {
    return [key = std::move(key), value = std::move(value)](const Json& found) { return found[key] == value; };
}

const Json draft = parse(R"({"gameId":7001,"queueId":420,"localPlayerCellId":0,"actions":[],
    "myTeam":[{"cellId":0,"championId":266,"assignedPosition":"top"}],"theirTeam":[{"cellId":5,"championId":103}]})");

TEST(ClientLink, FollowsThePlayerFromTheStartOfTheClientIntoADraft) {
    RunningLink program;
    EXPECT_EQ(program.next("STATUS"), "waiting");
    const Json alone = program.next("LCU_DIAGNOSTIC");
    EXPECT_EQ(alone["status"], "not_detected");
    EXPECT_EQ(alone["reason"], "no_lcu_process_detected");

    ScriptedLeagueClient client;
    EXPECT_EQ(program.next("LCU_PROFILE_UPDATE")["gameName"], "Tester");
    EXPECT_EQ(program.next("GAMEFLOW_PHASE"), "None");
    EXPECT_EQ(program.next("STATUS"), "connected");
    const Json ready = program.next("LCU_DIAGNOSTIC", has("status", "ready"));
    EXPECT_EQ(ready["method"], "uxcommandline");
    EXPECT_EQ(ready["port"], client.port());
    EXPECT_EQ(ready["pid"], client.pid());
    EXPECT_EQ(ready["region"], "EUW");
    EXPECT_EQ(ready["regionKind"], "global");
    EXPECT_EQ(ready["regionConfidence"], "process-command-line");
    EXPECT_EQ(ready["discovery"]["candidateCount"], 1);
    EXPECT_EQ(client.times_seen(subscription), 1);

    // A repeated phase is told again when it comes as an event.
    client.answer(resource::gameflow_phase, "Lobby");
    for (int i = 0; i < 2; ++i) {
        client.send_event(resource::gameflow_phase, "Lobby");
        EXPECT_EQ(program.next("GAMEFLOW_PHASE", "Lobby"), "Lobby");
        EXPECT_EQ(program.next("LCU_UPDATE")["gamePhase"], "Lobby");
    }

    client.update(resource::champ_select_session, draft);
    EXPECT_EQ(program.next("CHAMP_SELECT", draft), draft);
    const Json update = program.next("LCU_UPDATE", has("gamePhase", "ChampSelect"));
    EXPECT_EQ(update["rawGamePhase"], "Lobby");
    EXPECT_EQ(update["laneAuthority"], "draft_assigned");
    EXPECT_EQ(update["myTeam"][0]["championKey"], "Aatrox");

    client.remove(resource::champ_select_session);
    EXPECT_TRUE(program.next("CHAMP_SELECT", Json()).is_null());
    EXPECT_EQ(program.next("LCU_UPDATE", has("gamePhase", "Lobby"))["gamePhase"], "Lobby");

    for (const char* secret : {"secret1", "secret2", "secret3", "secret4", "cmlvdDpzZWNyZXQx"}) {
        EXPECT_EQ(program.count(secret), 0) << secret;
        EXPECT_EQ(program.log.count(secret), 0) << secret;
    }
    EXPECT_EQ(program.bridge.inner.lock()->sgp.league_session_token, "secret4");
}

TEST(ClientLink, ShowsWhatTheMayhemModeOffers) {
    ScriptedLeagueClient client;
    Json session = draft;
    session.set("queueId", 2400);
    session.set("benchChampions", parse(R"([{"championId":103}])"));
    client.answer(resource::champ_select_session, session);
    RunningLink program;
    const Json update = program.next(
        "LCU_UPDATE", [](const Json& found) { return found["mayhem"]["draftSlotHeroes"][0]["key"] == "Ahri"; });
    EXPECT_EQ(update["isMayhem"], true);
    EXPECT_EQ(update["modeKind"], "mayhem");
    EXPECT_EQ(update["queueId"], 2400);
    EXPECT_EQ(update["mayhem"]["sessionKey"], "mayhem-7001");
    EXPECT_EQ(update["mayhem"]["poolSource"], "bench-fallback");
    EXPECT_EQ(update["mayhem"]["draftSlotHeroes"],
              parse(R"([{"id":103,"key":"Ahri","name":"Ahri","offeredIndex":0}])"));
}

}
}
