/*
 * Checks the update that the bridge builds for its pages from the state it holds. Each test fills
 * BridgeInner with raw client data, builds the payload and compares the members that result:
 * phase, teams, lane authority, Mayhem and runtime facts. Teams come from the draft or from the
 * running game, and champion names are filled in from the catalog. The state is filled in a block
 * of its own, so that the lock is released before the payload is built.
 */
#include "services/bridge/lcu_payload.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "support/parsed.hpp"

namespace tarnivel::bridge {
namespace {

// Lists the member names, each followed by a space, so a whole payload's shape compares as one
// string.
std::string names(const Json& value) {
    std::string text;
    for (const auto& [name, content] : value.members()) text += name + " ";
    return text;
}

TEST(LcuPayload, TellsOnlyTheTransportWhileItIsDown) {
    BridgeState state;
    {
        auto inner = state.inner.lock();
        inner->raw_gameflow_phase = "Lobby";
        inner->lcu_transport_ever_ready = true;
        inner->lcu_transport_generation = 3;
    }
    EXPECT_EQ(lcu_update_payload(state),
              parsed(R"({"lcuTransportAvailable":false,"lcuTransportEverReady":true,"lcuTransportGeneration":3})"));
    // The build function gives the full payload whatever the transport does; the hiding happens in
    // lcu_update_payload().
    EXPECT_EQ(build_lcu_update_payload(state)["gamePhase"], "Lobby");
    state.inner.lock()->lcu_transport_available = true;
    EXPECT_EQ(lcu_update_payload(state)["gamePhase"], "Lobby");
}

TEST(LcuPayload, ShowsTheDraftWithTheChampionsNames) {
    BridgeState state;
    {
        auto inner = state.inner.lock();
        inner->raw_gameflow_phase = "Lobby";
        inner->champion_catalog = {{266, {"Aatrox", "Dark"}}, {103, {"Ahri", "Fox"}}};
        // Covers the ways a player can lack names: a blank key is filled in, the numeric key "103"
        // becomes "Ahri", and the given name "Foxy" stays. Id 0 and the uncatalogued 9 are left as
        // they are.
        inner->champ_select_session = parsed(R"({"localPlayerCellId":0,"timer":null,"queueId":420,"myTeam":[
            {"cellId":0,"championId":266,"assignedPosition":"top","championKey":" "},
            {"championId":"103","championKey":"103","championName":"Foxy"},{"championId":0},{"championId":9}],
            "theirTeam":[{"championId":103}]})");
    }
    const Json payload = build_lcu_update_payload(state);
    EXPECT_EQ(payload["gamePhase"], "ChampSelect");
    EXPECT_EQ(payload["rawGamePhase"], "Lobby");
    EXPECT_EQ(payload["laneAuthority"], "draft_assigned");
    EXPECT_EQ(payload["matchContext"]["focus"]["role"], "TOP");
    EXPECT_EQ(payload["myTeam"], parsed(R"([
        {"cellId":0,"championId":266,"assignedPosition":"top","championKey":"Aatrox","championName":"Dark"},
        {"championId":"103","championKey":"Ahri","championName":"Foxy"},{"championId":0},{"championId":9}])"));
    EXPECT_EQ(payload["enemyTeam"], parsed(R"([{"championId":103,"championKey":"Ahri","championName":"Fox"}])"));
    EXPECT_EQ(payload["theirTeam"], payload["enemyTeam"]);
    // A member that is null in the session is still passed on, while queueId from the session is
    // left out.
    EXPECT_TRUE(payload.contains("timer"));
    EXPECT_FALSE(payload.contains("queueId"));
}

TEST(LcuPayload, NumbersTheCellsOfARunningGame) {
    BridgeState state;
    {
        auto inner = state.inner.lock();
        inner->raw_gameflow_phase = "InProgress";
        inner->champion_catalog = {{1, {"Annie", "Fire"}}};
        inner->champ_select_session = parsed(R"({"myTeam":[{"championId":1}],"actions":[]})");
        inner->current_summoner = parsed(R"({"puuid":"Me"})");
        inner->gameflow_session = parsed(R"({"gameData":{"teamOne":[{"championId":1}],"teamTwo":[{"puuid":"a"},
            {"puuid":"b"},{"puuid":"me","selectedPosition":"TOP","championName":"Ahri"}]}})");
    }
    Json payload = build_lcu_update_payload(state);
    // The second team's cells start at 5, so its third player gets 5 + 2 = 7. He is found by his
    // puuid, where "Me" matches "me" regardless of case.
    EXPECT_EQ(payload["localPlayerCellId"], 7);
    EXPECT_EQ(payload["laneAuthority"], "official_in_game");
    EXPECT_EQ(payload["myTeam"][0]["cellId"], 5);
    // The game gives only a champion name here. The id becomes 0 and the key is taken from the
    // name.
    EXPECT_EQ(payload["myTeam"][2], parsed(R"({"cellId":7,"championId":0,"summonerName":null,"puuid":"me",
        "selectedPosition":"TOP","role":"TOP","championKey":"Ahri","championName":"Ahri"})"));
    // The local player is in teamTwo, so teamOne is the enemy and keeps the cells from 0.
    EXPECT_EQ(payload["enemyTeam"][0]["cellId"], 0);
    EXPECT_EQ(payload["theirTeam"][0]["championName"], "Fire");
    // The draft session is still stored, but its actions don't reach the payload of a running
    // game.
    EXPECT_FALSE(payload.contains("actions"));

    // Without the summoner nobody can tell which team is his own, so the teams and the local cell
    // are left out and the lane is unconfirmed.
    state.inner.lock()->current_summoner = {};
    payload = build_lcu_update_payload(state);
    EXPECT_EQ(names(payload),
              "gamePhase laneAuthority laneAuthorityReason lcuTransportAvailable lcuTransportEverReady "
              "lcuTransportGeneration matchContext ");
    EXPECT_EQ(payload["laneAuthority"], "unconfirmed");

    // Without the client's own session the draft still says who plays which role.
    state.inner.lock()->gameflow_session = {};
    payload = build_lcu_update_payload(state);
    EXPECT_EQ(payload["laneAuthority"], "draft_assigned");
    EXPECT_FALSE(payload.contains("myTeam"));
}

TEST(LcuPayload, AddsWhatIsKnownBesides) {
    BridgeState state;
    {
        auto inner = state.inner.lock();
        inner->queue_id = 2400;
        inner->lcu_runtime_catalog = parsed(R"({"gameVersion":"16.18","queues":[{"id":null,"queueId":2400},
            {"queueId":2400,"x":1}]})");
        inner->end_of_game_stats = parsed(R"({"gameId":1})");
        inner->mayhem_draft_context = parsed(R"({"sessionKey":"mayhem-1"})");
    }
    const Json payload = build_lcu_update_payload(state);
    // Both queues are counted, but the first has a null id and isn't taken as the active one,
    // although its queueId is 2400 too.
    EXPECT_EQ(payload["lcuRuntime"], parsed(R"({"schemaVersion":"lcu_runtime_summary_v1","updatedAtMs":null,
        "gameVersion":"16.18","queueCount":2,"activeQueue":{"queueId":2400,"x":1},"localChallengeSummary":null,
        "availability":null})"));
    EXPECT_EQ(payload["endOfGameStats"], parsed(R"({"gameId":1})"));
    EXPECT_EQ(payload["isMayhem"], true);
    EXPECT_EQ(payload["queueId"], 2400);
    // No phase was ever stored, so the member is missing rather than null.
    EXPECT_FALSE(payload.contains("gamePhase"));

    // The Mayhem context is still stored, but queue 420 keeps it out of the payload.
    state.inner.lock()->queue_id = 420;
    EXPECT_FALSE(build_lcu_update_payload(state).contains("mayhem"));
}

}
}
