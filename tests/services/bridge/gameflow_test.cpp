/*
 * Follows phases, sessions and client connections as they enter a BridgeState, and checks what
 * each change broadcasts, keeps or forgets. Connections are told apart by their process id and
 * grouped into server families by region; games are told apart by their id. Tests feed reports in
 * the order a client would send them, then read the derived phase, the generations or the game
 * record.
 */
#include "services/bridge/gameflow.hpp"
#include <gmock/gmock.h>
#include <future>
#include <thread>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/settings.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"

namespace tarnivel::bridge {
namespace {

struct Gameflow : testing::Test {
    // Declared before state, which is built with it.
    ManualClock clock;
    BridgeState state{clock};
    std::vector<std::string> told;

    void SetUp() override {
        // Registers a client that records each text sent to it, so told holds the broadcasts in
        // order.
        register_ws_client(state, {.send = [this](const auto& text) {
                               told.push_back(*text);
                               return true;
                           }});
    }
    static LcuConnection client(std::uint32_t pid, std::string region = "EUW") {
        LcuConnection connection;
        connection.port = 50123;
        connection.password = "secret";
        connection.region = std::move(region);
        connection.pid = pid;
        connection.lockfilePath = "/games/lockfile";
        return connection;
    }
};

TEST_F(Gameflow, TellsEveryPhaseReport) {
    set_gameflow_phase(state, "Lobby", "ws");
    set_gameflow_phase(state, "Lobby", "http");
    EXPECT_THAT(told, testing::ElementsAre(R"({"type":"GAMEFLOW_PHASE","data":"Lobby"})",
                                           R"({"type":"GAMEFLOW_PHASE","data":"Lobby"})"));
    // The repeated report is broadcast, but the source still names the one that brought the phase.
    EXPECT_EQ(state.inner.lock()->phase_source, "ws");
}

TEST_F(Gameflow, ReadsALaggingPhaseAsChampSelectDuringADraft) {
    set_gameflow_phase(state, " Lobby ", "ws");
    EXPECT_EQ(current_gameflow_phase(state), GamePhase::lobby);
    state.inner.lock()->champ_select_session = parsed(R"({"x":1})");
    // A draft session with content lifts the reported Lobby to champ select. The raw phase stays
    // as the client gave it.
    EXPECT_EQ(current_gameflow_phase(state), GamePhase::champ_select);
    EXPECT_EQ(current_raw_gameflow_phase(state), GamePhase::lobby);
}

TEST_F(Gameflow, KnowsTheLastServerFamilyFromTheStart) {
    for (const char* last : {"riot", "tencent"}) {
        BridgeState started{clock};
        settings::Settings settings("",
                                    settings::SettingsDocument(Json::object({{"mayhemLastConnectedServer", last}})));
        // Loads the family of the last run, so the first connection can be compared with it. Here
        // both belong to the same family, so the overlay data survives and platform_revision stays
        // 0.
        begin_with_settings(started, settings);
        started.inner.lock()->mayhem_overlay_data = parsed(R"({"x":1})");
        set_current_lcu_connection(started, client(1, last == std::string("riot") ? "EUW" : "TENCENT"));
        EXPECT_FALSE(started.inner.lock()->mayhem_overlay_data.is_null()) << last << ": the same family as before";
        EXPECT_EQ(started.inner.lock()->platform_revision, 0u) << last;
    }
}

TEST_F(Gameflow, CanBeReadWhileTheServerFamilyIsStored) {
    settings::Settings settings("",
                                settings::SettingsDocument(Json::object({{"mayhemLastConnectedServer", "tencent"}})));
    begin_with_settings(state, settings);
    // Declared outside the callback on purpose. A future from std::async waits for its task when
    // destroyed; inside the callback that would wait for the connecting thread while the settings
    // are still held.
    std::future<void> connecting, read;
    // Nobody else can write settings meanwhile.
    const auto changed = settings.change_settings([&](settings::SettingsDocument&) -> Result<> {
        connecting = std::async(std::launch::async, [&] { set_current_lcu_connection(state, client(1)); });
        read = std::async(std::launch::async, [&] {
            while (!current_lcu_connection(state)) std::this_thread::yield();
        });
        // The stored family is tencent and the new client is EUW, so connecting has a change to
        // store and must wait for the settings. The reader has to see the connection before that,
        // or it would spin until the patience runs out.
        EXPECT_EQ(read.wait_for(test::patience), std::future_status::ready);
        return {};
    });
    EXPECT_TRUE(changed);
}

TEST_F(Gameflow, ForgetsWhatBelongedToAnotherClient) {
    set_current_lcu_connection(state, client(1));
    const auto generation = state.inner.lock()->connection_generation;
    state.inner.lock()->lcu_runtime_catalog = parsed("{}");
    set_current_lcu_connection(state, client(1));
    // The same client reported again is no change: the generation stays and the runtime catalog is
    // kept. Process id 2 raises the generation and clears the catalog.
    EXPECT_EQ(state.inner.lock()->connection_generation, generation);
    EXPECT_FALSE(state.inner.lock()->lcu_runtime_catalog.is_null());

    set_current_lcu_connection(state, client(2));
    EXPECT_EQ(state.inner.lock()->connection_generation, generation + 1);
    EXPECT_TRUE(state.inner.lock()->lcu_runtime_catalog.is_null());
    // A report about the previous client is refused. For the current one, true means that
    // something changed, so repeating it gives false and the transport generation stays at 1.
    EXPECT_FALSE(set_lcu_transport_available(state, client(1), true));
    EXPECT_TRUE(set_lcu_transport_available(state, client(2), true));
    EXPECT_FALSE(set_lcu_transport_available(state, client(2), true));
    EXPECT_EQ(lcu_transport_status(state).generation, 1u);
}

TEST_F(Gameflow, KnowsTheServerFamily) {
    // Only the whole name counts, after trimming and without regard to case: " tencent " matches,
    // "TENCENT2" doesn't. An empty region is treated as Riot's.
    for (const auto& [region, riot] : {std::pair("EUW", true), {"", true}, {" tencent ", false}, {"TENCENT2", true}})
        EXPECT_EQ(is_riot_platform(region), riot) << region;
}

TEST_F(Gameflow, MarksAGameAsFinishedWhenItIsLeft) {
    struct Case {
        const char* from;
        const char* to;
        bool finished;
        bool facts_kept;
    };
    // Leaving InProgress finishes game 7; leaving GameStart or ChampSelect doesn't. Queue 450 is
    // kept at EndOfGame, which still belongs to that game, but is dropped on the way to a lobby,
    // another draft or None.
    const Case cases[] = {
        {"InProgress", "EndOfGame", true, true},  {"InProgress", "Lobby", true, false},
        {"ChampSelect", "None", false, false},    {"InProgress", "ChampSelect", true, false},
        {"GameStart", "InProgress", false, true},
    };
    for (const Case& c : cases) {
        BridgeState fresh(clock);
        set_gameflow_phase(fresh, c.from, "ws");
        set_gameflow_session(fresh, parsed(R"({"phase":"InProgress","gameData":{"gameId":7,"queue":{"id":450}}})"));
        set_gameflow_phase(fresh, c.to, "ws");
        EXPECT_EQ(fresh.inner.lock()->finished_game_id == 7, c.finished) << c.from << " to " << c.to;
        EXPECT_EQ(fresh.inner.lock()->queue_id == 450, c.facts_kept) << c.from << " to " << c.to;
    }
}

TEST_F(Gameflow, BindsTheRunningGameToItsClient) {
    set_current_lcu_connection(state, client(1, "TENCENT"));
    set_gameflow_phase(state, "InProgress", "ws");
    // A record needs both the running phase and a game id, and so far only the phase is known.
    EXPECT_FALSE(authoritative_game_record(state));
    set_gameflow_session(state, parsed(R"({"gameData":{"gameId":7}})"));
    auto record = authoritative_game_record(state);
    ASSERT_TRUE(record);
    EXPECT_EQ(record->game_id, 7);
    EXPECT_EQ(record->region_mode, ClientRegionMode::Tencent);

    set_current_lcu_connection(state, {});
    EXPECT_TRUE(authoritative_game_record(state)) << "a lost connection doesn't end the game";
    set_gameflow_phase(state, "EndOfGame", "ws");
    EXPECT_FALSE(authoritative_game_record(state));
}

TEST_F(Gameflow, LetsGoOfTheRecordingBeforeAnotherGameShows) {
    struct Guard : settings::IdentityChangeGuard {
        int changes = 0;
        std::shared_ptr<void> hold() override { return std::make_shared<int>(); }
        void identity_changes() override { ++changes; }
    } guard;
    settings::set_identity_change_guard(&guard);
    set_gameflow_session(state, parsed(R"({"gameId":1})"));
    set_gameflow_session(state, parsed(R"({"gameId":1,"x":2})"));
    // One change for the first game. The second session has new content but the same id 1, so it
    // doesn't count; the null session after it does.
    EXPECT_EQ(guard.changes, 1);
    set_gameflow_session(state, parsed("null"));
    // The registered pointer refers to a local object, so it must be taken back before the test
    // ends.
    settings::set_identity_change_guard(nullptr);
    EXPECT_EQ(guard.changes, 2);
}

}
}
