/*
 * Starts the program beside scripted League clients and reads what it tells listeners on its local
 * socket. A listener is first greeted with the state known so far and then gets updates as the
 * client changes. The tests wait for a message with a certain value, since others may come in
 * between. They cover drafts, repeated phases, crowded connections, clients of other users and
 * lockfiles, and also what is left on disk.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <list>
#include "base/core/atomic_file.hpp"
#include "services/lcu/client_http.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/raw_socket.hpp"
#include "support/net/socket_listener.hpp"
#include "support/program/started_program.hpp"

// The program beside a League client, as a page or tool on this machine sees it.
namespace tarnivel::test {
namespace {

namespace resource = lcu::resource;
using testing::ElementsAre;

// The order of the members matters: the profile and the display are made before the program that
// uses them, and outlive it.
struct BesideTheClient : testing::Test {
    Profile profile;
    Display display;
    StartedProgram program{profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"}}}};

    // The first messages that a new listener gets, up to the client's state
    static std::vector<std::string> greeting(SocketListener& listener) {
        // Collects the types in their order and includes the LCU_UPDATE that ends the greeting.
        // The body runs before the condition, as back() needs at least one entry.
        std::vector<std::string> types;
        do types.emplace_back(listener.next()["type"].as_text().value_or(""));
        while (types.back() != "LCU_UPDATE");
        return types;
    }
    // Takes the next message of that type whose field has this value and passes over the rest.
    static Json next(SocketListener& listener, std::string_view type, std::string_view key, const Json& value) {
        return listener.next(type, [&](const Json& found) { return found[key] == value; });
    }
};

TEST_F(BesideTheClient, TellsLocalListenersWhatThePlayerDoes) {
    program.wait_for("main_ready");
    SocketListener listener;
    // No client is running yet, so the greeting has nothing of a profile, a phase or a draft. The
    // second listener below gets those as well, in between.
    EXPECT_THAT(greeting(listener), ElementsAre("STATUS", "LCU_DIAGNOSTIC", "SHORTCUTS_SYNC", "LCU_UPDATE"));

    ScriptedLeagueClient client;
    EXPECT_EQ(listener.next("LCU_PROFILE_UPDATE")["gameName"], Json("Tester"));
    EXPECT_EQ(next(listener, "LCU_DIAGNOSTIC", "status", "ready")["port"], Json(client.port()));

    client.answer(resource::gameflow_phase, "Lobby");
    // The draft decides the phase: ChampSelect is expected although the client answers "Lobby"
    // when asked. The assigned position in it is what makes the lane's authority "draft_assigned".
    client.update(resource::champ_select_session, parse_json(R"({"gameId":7001,"queueId":420,"localPlayerCellId":0,
        "myTeam":[{"cellId":0,"championId":266,"assignedPosition":"top"}],"theirTeam":[],"actions":[]})")
                                                      .value());
    EXPECT_EQ(next(listener, "LCU_UPDATE", "gamePhase", "ChampSelect")["laneAuthority"], Json("draft_assigned"));

    SocketListener second;
    EXPECT_THAT(greeting(second), ElementsAre("STATUS", "LCU_DIAGNOSTIC", "SHORTCUTS_SYNC", "CHAMP_SELECT",
                                              "GAMEFLOW_PHASE", "LCU_PROFILE_UPDATE", "LCU_UPDATE"));

    // Runs after the client has been found and a draft told, when the program has had reason to
    // write. Files in folders below count too.
    for (const auto& entry : fs::recursive_directory_iterator(profile.data_folder())) {
        if (!entry.is_regular_file()) continue;
        const std::string content = read_file(entry.path()).value_or("");
        for (const char* secret : {"secret1", "secret2", "secret3", "secret4"})
            EXPECT_EQ(content.find(secret), std::string::npos) << entry.path();
    }
}

TEST_F(BesideTheClient, TellsOfAPhaseEachTimeAndOfAMayhemDraft) {
    program.wait_for("main_ready");
    SocketListener listener;
    ScriptedLeagueClient client;
    next(listener, "LCU_DIAGNOSTIC", "status", "ready");
    // The second update says the same as the first and must still be told; if repeats were held
    // back, the second wait would find nothing.
    for (int time = 0; time < 2; ++time) {
        client.update(resource::gameflow_phase, "Lobby");
        next(listener, "LCU_UPDATE", "gamePhase", "Lobby");
    }

    // The player holds 266 and the bench 103. The offer must come from the bench, so slot 0 is 103
    // and the source is "bench-fallback", while the session's key is made from the game's id,
    // "mayhem-7001".
    client.update(resource::champ_select_session, parse_json(R"({"gameId":7001,"queueId":2400,"localPlayerCellId":0,
        "myTeam":[{"cellId":0,"championId":266}],"theirTeam":[],"actions":[],"benchChampions":[{"championId":103}]})")
                                                      .value());
    // The first word of it may come before the champions' names; they follow by themselves.
    Json told = next(listener, "LCU_UPDATE", "isMayhem", true);
    while (told["mayhem"]["draftSlotHeroes"][0]["key"] == Json("")) told = listener.next("LCU_UPDATE");
    EXPECT_EQ(told["modeKind"], Json("mayhem"));
    EXPECT_EQ(told["queueId"], Json(2400));
    EXPECT_EQ(told["mayhem"]["sessionKey"], Json("mayhem-7001"));
    EXPECT_EQ(told["mayhem"]["poolSource"], Json("bench-fallback"));
    const Json& offered = told["mayhem"]["draftSlotHeroes"][0];
    EXPECT_EQ(offered["id"], Json(103));
    EXPECT_EQ(offered["key"], Json("Ahri"));
    EXPECT_EQ(offered["offeredIndex"], Json(0));
}

// Other people of the machine may run what they like, and programs may forget their connections.
TEST_F(BesideTheClient, FindsThePlayersOwnWhateverOthersDo) {
    program.wait_for("main_ready");
    constexpr rlimit usual{.rlim_cur = 1024, .rlim_max = 1024};
    // With 1024 descriptors and 1000 idle connections, at most 24 remain for everything else the
    // program has open, unless it limits or drops such connections.
    ASSERT_EQ(::prlimit(static_cast<pid_t>(program.process().pid()), RLIMIT_NOFILE, &usual, nullptr), 0);
    rlimit own{};
    ::getrlimit(RLIMIT_NOFILE, &own);
    // The test holds the other ends of these connections, so it raises its own limit as far as it
    // may before opening them.
    own.rlim_cur = own.rlim_max;
    ASSERT_EQ(::setrlimit(RLIMIT_NOFILE, &own), 0);
    SocketListener listener;
    std::list<RawSocket> idle;
    // The sockets stay open in the list until the test ends, so the crowd is there during the
    // search for the client and for the late listener.
    for (int i = 0; i < 1000; ++i) idle.emplace_back(std::uint16_t{29150});

    std::optional<ScriptedLeagueClient> strangers;
    // Only root can start a process as another user. For anyone else this part falls away, and the
    // check on strangers passes without them.
    if (::getuid() == 0) strangers.emplace(ScriptedLeagueClient::Start{.of_another_user = true});
    const ScriptedLeagueClient client;
    EXPECT_EQ(next(listener, "LCU_DIAGNOSTIC", "status", "ready")["port"], Json(client.port()));
    // Finding the right port isn't enough: the other user's client must not have had a single
    // request.
    EXPECT_TRUE(!strangers || strangers->seen().empty());
    SocketListener late;
    // A newcomer must still be let in and greeted in spite of the crowd.
    EXPECT_EQ(greeting(late).front(), "STATUS");
}

TEST_F(BesideTheClient, FindsAClientByItsLockfileOnlyWhenTheFileIsItsOwn) {
    program.wait_for("main_ready");
    SocketListener listener;
    ScriptedLeagueClient client({.name = "LeagueClient.exe"});
    client.write_lockfile(1);
    // Waits for the refusal before the file is written anew, so that "ready" can only be owed to
    // the second lockfile.
    next(listener, "LCU_DIAGNOSTIC", "reason", "lcu_credentials_unavailable");

    client.write_lockfile();
    const Json found = next(listener, "LCU_DIAGNOSTIC", "status", "ready");
    // The method is "process" even here; that the lockfile was used shows in the count of sources.
    EXPECT_EQ(found["method"], Json("process"));
    EXPECT_EQ(found["regionKind"], Json("unknown"));
    EXPECT_EQ(found["discovery"]["sources"]["ownedLockfile"], Json(1));
}

}
}
