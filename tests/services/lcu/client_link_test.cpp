#include "services/lcu/client_link.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "support/client_link/running_link.hpp"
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
    const Json update =
        program.next("LCU_UPDATE", [](const Json& found) { return found["myTeam"][0]["championKey"] == "Aatrox"; });
    EXPECT_EQ(update["gamePhase"], "ChampSelect");
    EXPECT_EQ(update["rawGamePhase"], "Lobby");
    EXPECT_EQ(update["laneAuthority"], "draft_assigned");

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

// Whatever the client does, the program finds its way back to it without a restart.
TEST(ClientLink, StaysWithAClientThatMisbehaves) {
    RunningLink program;
    const auto available = [&](bool wanted) {
        return program.wait_until([&] { return bridge::lcu_transport_status(program.bridge).available == wanted; });
    };
    const auto follows = [&](ScriptedLeagueClient& client, const char* phase) {
        client.update(resource::gameflow_phase, phase);
        return program.next("GAMEFLOW_PHASE", phase) == phase;
    };

    auto client = std::make_unique<ScriptedLeagueClient>();
    ASSERT_TRUE(available(true));
    EXPECT_TRUE(follows(*client, "Lobby"));

    client->send_half_a_frame();
    client->answer(resource::gameflow_phase, "Matchmaking");
    EXPECT_EQ(program.next("GAMEFLOW_PHASE", "Matchmaking"), "Matchmaking") << "polls go on";
    client->close_connections();
    ASSERT_TRUE(program.wait_until([&] { return client->times_seen("connected") == 2; }));
    ASSERT_TRUE(available(true));
    EXPECT_TRUE(follows(*client, "ReadyCheck"));

    client->refuse_connections(503);
    client->cut_connections();
    ASSERT_TRUE(available(false));
    ASSERT_TRUE(program.wait_until([&] { return client->times_seen("refused 503") >= 3; }));
    EXPECT_EQ(program.log.count("LCU event stream unavailable"), 2) << "told once each time that it is lost";
    client->refuse_connections(0);
    ASSERT_TRUE(available(true));
    EXPECT_GE(program.log.count("LCU event stream recovered"), 2);
    EXPECT_TRUE(follows(*client, "Lobby"));

    client.reset();
    EXPECT_EQ(program.next("STATUS", "waiting"), "waiting");
    EXPECT_FALSE(bridge::current_lcu_connection(program.bridge));
    EXPECT_FALSE(program.bridge.inner.lock()->sgp.entitlements_token);

    ScriptedLeagueClient restarted({.password = "another"});
    EXPECT_EQ(program.next("LCU_DIAGNOSTIC", has("status", "ready"))["port"], restarted.port());
    EXPECT_TRUE(follows(restarted, "Matchmaking"));
}

TEST(ClientLink, OutlivesTheFaultsOfThoseWhomItTells) {
    test::CapturedFailures failures;
    ScriptedLeagueClient client;
    RunningLink program;
    program.link().observers.phase_announced.add([](GamePhase phase) {
        if (phase == GamePhase::lobby) throw std::logic_error("a defect");
    });
    program.next("LCU_DIAGNOSTIC", has("status", "ready"));
    client.update(resource::gameflow_phase, "Lobby");
    ASSERT_TRUE(program.wait_until([&] { return !failures.all().empty(); }));
    client.update(resource::gameflow_phase, "Matchmaking");
    EXPECT_EQ(program.next("GAMEFLOW_PHASE", "Matchmaking"), "Matchmaking");
    EXPECT_TRUE(program.wait_until([&] { return bridge::lcu_transport_status(program.bridge).generation >= 2; }));
}

TEST(ClientLink, TakesALockfileOnlyFromItsOwnClient) {
    ScriptedLeagueClient client({.name = "LeagueClient.exe"});
    client.write_lockfile(1);
    RunningLink program;
    EXPECT_EQ(program.next("LCU_DIAGNOSTIC")["reason"], "lcu_credentials_unavailable");
    client.write_lockfile();
    const Json status = program.next("LCU_DIAGNOSTIC", has("status", "ready"));
    EXPECT_EQ(status["method"], "process");
    EXPECT_EQ(status["regionKind"], "unknown");
    EXPECT_EQ(status["discovery"]["sources"]["ownedLockfile"], 1);
}

TEST(ClientLink, AsksWhichOfTwoClientsToFollow) {
    ScriptedLeagueClient first;
    auto second = std::make_unique<ScriptedLeagueClient>(ScriptedLeagueClient::Start{.password = "2", .region = "KR"});
    RunningLink program;
    EXPECT_EQ(program.next("LCU_DIAGNOSTIC")["reason"], "multiple_lcu_clients_detected");
    EXPECT_EQ(first.times_seen(subscription), 0);
    {
        auto selection = program.link().selection.lock();
        ASSERT_EQ(selection->choices().at(1).region, "KR");
        selection->selected_id = selection->choices()[1].id;
    }
    program.link().redetect.raise();
    EXPECT_EQ(program.next("LCU_DIAGNOSTIC", has("status", "ready"))["port"], second->port());

    // Nobody is taken for the one that was chosen.
    second.reset();
    EXPECT_EQ(program.next("LCU_DIAGNOSTIC", has("status", "selection_required"))["connected"], false);
}

TEST(ClientLink, KeepsThePlayerWhenTheClientClosesInAMatch) {
    auto client = std::make_unique<ScriptedLeagueClient>();
    client->answer(resource::gameflow_session, parse(R"({"phase":"InProgress","gameData":{"gameId":42}})"));
    client->answer(resource::gameflow_phase, "InProgress");
    RunningLink program;
    program.next("LCU_DIAGNOSTIC", has("status", "ready"));
    client.reset();
    EXPECT_EQ(program.next("STATUS", "waiting"), "waiting");
    EXPECT_EQ(program.bridge.inner.lock()->current_summoner["puuid"], "p-1");

    bridge::set_gameflow_phase(program.bridge, "EndOfGame", "http");
    EXPECT_TRUE(program.next("LCU_PROFILE_UPDATE", Json()).is_null());
    EXPECT_TRUE(program.wait_until([&] { return program.bridge.inner.lock()->current_summoner.is_null(); }));
}

}
}
