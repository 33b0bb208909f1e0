#include "services/lcu/detector.hpp"
#include <gmock/gmock.h>
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_http.hpp"
#include "services/lcu/detector_status.hpp"
#include "services/lcu/runtime_catalog.hpp"
#include "services/lcu/sgp_credentials.hpp"
#include "support/client_link/running_link.hpp"

namespace tarnivel::lcu {
namespace {

using Choices = std::vector<ClientChoice>;

LcuConnection client_at(std::uint16_t port, std::string region = "") {
    return {.password = "s", .protocol = "https", .region = std::move(region), .pid = 7, .port = port};
}

DiscoveryResult found(std::vector<LcuConnection> clients, std::size_t processes = 1) {
    return {.candidates = clients, .candidateCount = clients.size(), .processCount = processes};
}

// --- Choosing ---

TEST(CandidateSelection, RemembersTheChoiceForAsLongAsTheClientRuns) {
    Guarded<ClientSelectionState> selection;
    auto choose = [&](std::vector<LcuConnection> clients, std::size_t processes = 1) {
        auto result = found(std::move(clients), processes);
        choose_client_connection(result, selection);
        return result.selectionExpired ? "expired" : result.selected ? std::to_string(result.selected->port) : "none";
    };
    EXPECT_EQ(choose({client_at(1)}), "1");
    const std::string first = selection.lock()->choices().at(0).id;
    EXPECT_EQ(choose({client_at(2, "tencent"), client_at(1, "euw1")}), "none");
    EXPECT_EQ(selection.lock()->choices()[0], (ClientChoice{first, "EUW", false})) << "known ones keep their place";
    EXPECT_EQ(selection.lock()->choices()[1].region, "CN");

    EXPECT_FALSE(selection.lock()->select("gone"));
    EXPECT_TRUE(selection.lock()->select(first));
    LcuConnection without_window = client_at(1);
    without_window.pid = 8;
    EXPECT_EQ(choose({without_window, client_at(2)}), "1");
    EXPECT_EQ(selection.lock()->choices()[0], (ClientChoice{first, "EUW", true})) << "its server is still known";
    EXPECT_EQ(choose({client_at(2)}), "expired");
    EXPECT_EQ(choose({client_at(2), client_at(3)}), "expired");
    EXPECT_EQ(choose({}, 1), "none");
    EXPECT_TRUE(selection.lock()->selection_expired) << "a client is still running";
    EXPECT_EQ(choose({}, 0), "none");
    EXPECT_EQ(choose({client_at(2)}), "2");
}

TEST(CandidateSelection, AnotherClientCanBeChosenAfterTheChosenOneHasClosed) {
    Guarded<ClientSelectionState> selection;
    auto choose = [&](std::vector<LcuConnection> clients) {
        auto result = found(std::move(clients));
        choose_client_connection(result, selection);
        return result.selected ? result.selected->port : 0;
    };
    choose({client_at(1), client_at(2), client_at(3)});
    const std::string first = selection.lock()->choices()[0].id;
    selection.lock()->select(first);
    EXPECT_EQ(choose({client_at(2), client_at(3)}), 0);
    const std::string third = selection.lock()->choices()[1].id;
    selection.lock()->select(third);
    EXPECT_EQ(choose({client_at(2), client_at(3)}), 3);
}

TEST(CandidateSelection, TakesTheInstallPathThatTheUserEntered) {
    LinkSurroundings program;
    ASSERT_TRUE(program.settings.commit_setting_value("lcuInstallPathOverride", "D:\\old"));
    EXPECT_EQ(manual_install_path_text(program.settings), "D:\\old");
    ASSERT_TRUE(program.settings.commit_setting_value("lcuRegionMode", Json::object({{"pathOverride", " "}})));
    EXPECT_EQ(manual_install_path_text(program.settings), "D:\\old");
    ASSERT_TRUE(program.settings.commit_setting_value("lcuRegionMode", Json::object({{"pathOverride", " D:\\new "}})));
    EXPECT_EQ(manual_install_path_text(program.settings), "D:\\new");
}

// --- What is told about it ---

TEST(DetectorStatus, SaysWhatIsMissing) {
    const LcuConnection lockfile = {.region = "TENCENT", .port = 1, .source = LcuCredentialSource::KnownLockfile};
    const LcuConnection strange = {.region = "Atlantis", .port = 1};
    struct Case {
        DetectorView view;
        const char* expected;  // status, reason, discovery, method, region kind and confidence
    };
    const Case cases[] = {
        {{}, R"("not_detected" "no_lcu_process_detected" "none" null "unknown" "unknown")"},
        {{.observed_process_count = 2},
         R"("not_detected" "lcu_credentials_unavailable" "none" null "unknown" "unknown")"},
        {{.candidate_count = 2, .ambiguous = true},
         R"("ambiguous_client" "multiple_lcu_clients_detected" "ambiguous" null "unknown" "unknown")"},
        {{.connection = &lockfile, .transport_available = true},
         R"("account_not_ready" null "selected" "lockfile" "cn" "fallback-credential")"},
        {{.connection = &strange, .account_ready = true},
         R"("transport_unavailable" null "selected" "uxcommandline" "unknown" "unknown")"},
        {{.connection = &lockfile, .transport_available = true, .account_ready = true},
         R"("ready" null "selected" "lockfile" "cn" "fallback-credential")"},
    };
    for (const Case& c : cases) {
        const Json status = build_lcu_detector_status(c.view);
        EXPECT_EQ(fmt::format("{} {} {} {} {} {}", status["status"].to_text(), status["reason"].to_text(),
                              status["discovery"]["status"].to_text(), status["method"].to_text(),
                              status["regionKind"].to_text(), status["regionConfidence"].to_text()),
                  c.expected);
        EXPECT_FALSE(status.contains("password"));
    }
}

TEST(Detector, TellsOnlyWhatHasChanged) {
    ScriptedLink client;
    DiscoveryResult world = found({}, 0);
    Detector detector(client.link, [&] { return world; });
    const std::string summoner(resource::current_summoner);
    client.answer(summoner, R"({"puuid":"p"})");
    auto statuses = [&] {
        detector.run_cycle(Scope(client.clock), Detector::Cycle::usual);
        int count = 0;
        for (const std::string& line : client.news()) count += line.starts_with("LCU_DIAGNOSTIC");
        return count;
    };
    EXPECT_EQ(statuses(), 1) << "the first one always";
    EXPECT_EQ(statuses(), 0);
    world = found({}, 1);
    EXPECT_EQ(statuses(), 1);
    world = found({});
    detector.run_cycle(Scope(client.clock), Detector::Cycle::anew);
    EXPECT_EQ(client.count("LCU_DIAGNOSTIC"), 3);
}

TEST(Detector, KnowsTheServerOfAClientThatHasClosedItsWindow) {
    ScriptedLink client;
    DiscoveryResult world = found({client_at(1, "TENCENT")});
    world.candidates[0].rsoPlatformId = "HN1";
    Detector detector(client.link, [&] { return world; });
    const auto server_after_a_cycle = [&] {
        detector.run_cycle(Scope(client.clock), Detector::Cycle::usual);
        const auto connection = bridge::current_lcu_connection(client.bridge);
        return fmt::format("{} {} {}", connection->region, connection->rsoPlatformId, *connection->pid);
    };
    EXPECT_EQ(server_after_a_cycle(), "TENCENT HN1 7");

    LcuConnection by_lockfile = client_at(1);
    by_lockfile.pid = 8;
    by_lockfile.source = LcuCredentialSource::OwnedLockfile;
    world = found({by_lockfile});
    EXPECT_EQ(server_after_a_cycle(), "TENCENT HN1 8");
    EXPECT_EQ(server_after_a_cycle(), "TENCENT HN1 8");
    detector.run_cycle(Scope(client.clock), Detector::Cycle::anew);
    EXPECT_EQ(server_after_a_cycle(), "TENCENT HN1 8") << "looked for anew by the player";
    EXPECT_FALSE(client.bridge.inner.lock()->platform_is_riot);

    by_lockfile.password = "of another client";
    world = found({by_lockfile});
    EXPECT_EQ(server_after_a_cycle(), "  8");
}

// --- Credentials and catalogues belong to one client ---

TEST(SgpCredentials, NameTheServer) {
    struct Case {
        const char* region;
        const char* platform;
        const char* key;
    };
    const Case cases[] = {{"tencent", "hn1", "TENCENT_HN1"},
                          {" ", "euw1", "EUW1"},
                          {"EUW", "euw1", "EUW"},
                          {"NA", "na1", "NA1"},
                          {"XX", "YY", "XX"},
                          {"Tencent", " ", ""},
                          {"", "", ""}};
    const ScriptedLink client;
    for (const Case& c : cases)
        EXPECT_EQ(sgp_server_key(client.link.sgp_servers, c.region, c.platform).value_or(""), c.key) << c.region;
}

TEST(SgpCredentials, AreAskedForAgainAfterAWhile) {
    ScriptedLink client;
    auto recover = [&] { return recover_sgp_tokens(client.link, Scope(client.clock)); };
    EXPECT_FALSE(recover());
    client.answer("/entitlements/v1/token", R"({"accessToken":"t"})");
    client.clock.advance(29s);
    EXPECT_FALSE(recover());
    EXPECT_EQ(client.http.seen().size(), 2u);
    client.clock.advance(1s);
    EXPECT_TRUE(recover());
    EXPECT_TRUE(recover());
    EXPECT_EQ(client.http.seen().size(), 4u);
    EXPECT_EQ(client.bridge.inner.lock()->sgp.server_key, "EUW");
}

TEST(ClientData, IsDroppedWhenTheClientHasBeenReplaced) {
    ScriptedLink client;
    client.http.hold(client.address("/entitlements/v1/token"));
    const Task bootstrap = client.tasks.start(
        "credentials", [&](const Scope& scope) { bootstrap_sgp_credentials(client.link, scope, client.connection); });
    ASSERT_TRUE(client.http.wait_for(client.address("/entitlements/v1/token")));
    bridge::set_current_lcu_connection(client.bridge, client_at(2));
    client.answer("/entitlements/v1/token", R"({"accessToken":"t"})");
    bootstrap.join();
    EXPECT_FALSE(client.bridge.inner.lock()->sgp.entitlements_token);
    EXPECT_TRUE(refresh_lcu_runtime_catalogs(client.link, Scope(), client.connection).is_null());
    EXPECT_TRUE(client.bridge.inner.lock()->lcu_runtime_catalog.is_null());
}

TEST(RuntimeCatalog, TakesWhatTheClientHas) {
    ScriptedLink client;
    client.answer("/lol-patch/v1/game-version", R"("16.18")");
    client.answer("/lol-game-queues/v1/queues", "[]");
    const Json catalog = refresh_lcu_runtime_catalogs(client.link, Scope(client.clock), client.connection);
    EXPECT_EQ(catalog["gameVersion"], "16.18");
    EXPECT_EQ(catalog["availability"].to_text(),
              R"({"gameVersion":true,"localChallengeSummary":false,"queues":false})");

    client.answer("/lol-end-of-game/v1/gameclient-eog-stats-block", R"({"gameId":7002})");
    maybe_capture_end_of_game(client.link, GamePhase::in_progress);
    client.news();
    EXPECT_TRUE(client.bridge.inner.lock()->end_of_game_stats.is_null());
    maybe_capture_end_of_game(client.link, GamePhase::end_of_game);
    client.news();
    EXPECT_EQ(client.bridge.inner.lock()->end_of_game_stats["gameId"], 7002);
}

}
}
