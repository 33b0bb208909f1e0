#include "services/lcu/client_http.hpp"
#include <gmock/gmock.h>
#include "platform/net/loopback_server.hpp"
#include "services/lcu/build_plan_check.hpp"
#include "services/lcu/connection_timeline.hpp"

namespace tarnivel::lcu {
namespace {

const LcuConnection connection{.password = "secret", .protocol = "http", .port = 50123};

TEST(ClientHttp, AsksAndReadsAnswers) {
    std::vector<std::string> requests;
    const auto server = LoopbackServer::start({.http = [&](const ServerRequest& request) -> HttpResponse {
                            requests.push_back(fmt::format("{} {} {} {}", request.method, request.target,
                                                           request.header("content-type").value_or("-"), request.body));
                            EXPECT_EQ(request.header("authorization"), "Basic cmlvdDpzZWNyZXQ=");
                            if (request.path() == "/blank") return {.status = 200, .body = " \n"};
                            if (request.path() == "/none") return {.status = 204};
                            if (request.path() == "/bad") return {.status = 200, .body = "{"};
                            if (request.path() == "/raw") return {.status = 200, .body = "\"\xff\""};
                            return {.status = 404, .body = std::string(1000, 'x')};
                        }}).value();
    LcuConnection client = connection;
    client.port = server->port();
    const auto http = make_http_client();
    auto get = [&](std::string_view path) { return lcu_get_json(Scope(), *http, client, path); };

    EXPECT_EQ(get("/blank").value(), Json());
    EXPECT_EQ(get("/none").value(), Json());
    EXPECT_EQ(get("/raw").value(), "\uFFFD");
    EXPECT_EQ(get("/bad").error().message(), "parse JSON body");
    const Error missing = get(resource::matches_of("a/../b?c", 0, 20)).error();
    EXPECT_EQ(requests.back(),
              "GET /lol-match-history/v1/products/lol/a%2F..%2Fb%3Fc/matches?begIndex=0&endIndex=20 - ");
    EXPECT_THAT(missing.message(), testing::EndsWith(" responded 404 Not Found: " + std::string(200, 'x')));
    EXPECT_EQ(status_of(missing), 404);
    EXPECT_TRUE(is_not_found_or_bad_request(missing));

    const Json body = Json::object({{"a", 1}});
    EXPECT_FALSE(lcu_request_json(Scope(), *http, client, "PUT", "/x", &body));
    EXPECT_EQ(requests.back(), R"(PUT /x application/json {"a":1})");

    LcuConnection nobody = client;
    nobody.port = 1;
    const Error refused = lcu_get_json(Scope(), *http, nobody, "/x").error();
    EXPECT_EQ(refused.message(), "LCU GET request to http://127.0.0.1:1/x failed");
    EXPECT_EQ(refused.cause(), http_failure::connect);
}

// A lockfile is only a file: what it calls the protocol must not send the password elsewhere.
TEST(ClientHttp, NeverLeavesThisMachine) {
    LcuConnection client = connection;
    client.protocol = "https://example.com/?";
    const auto http = make_http_client();
    EXPECT_THAT(lcu_get_json(Scope(), *http, client, "/x").error().cause(), testing::HasSubstr("only on this machine"));
}

TEST(ConnectionTimeline, NamesWhatAProbeFound) {
    const auto failed = [](std::string cause) { return Result<Json>(fail(std::move(cause))); };
    const Json player = Json::object({{"puuid", "p"}});
    struct Case {
        std::optional<Result<Json>> probe;
        const char* code;
        std::optional<int> status;
    };
    const Case cases[] = {
        {{}, "credentials_unavailable", {}},
        {Result<Json>(player), "summoner_ready", {}},
        {Result<Json>(Json::object({{"puuid", " "}})), "summoner_identity_missing", {}},
        {failed("status 401"), "http_unauthorized", 401},
        {failed("status 403"), "http_forbidden", 403},
        {failed("status 404"), "summoner_not_ready", 404},
        {failed("status 500"), "http_status_error", 500},
        {failed("timed_out"), "http_timeout", {}},
        {failed("connect"), "http_connect_failed", {}},
        {failed("decode"), "http_decode_failed", {}},
        {failed("tls"), "http_request_failed", {}},
    };
    for (const Case& c : cases) {
        LcuConnectionTimeline timeline;
        const auto probe = timeline.begin_connection_probe(c.probe.has_value(), 5);
        const Json entry =
            timeline.finish_connection_probe(probe, classify_connection_probe(c.probe, player), 9, 4).value();
        EXPECT_EQ(entry["code"], c.code);
        EXPECT_EQ(entry["httpStatus"], Json(c.status)) << c.code;
        EXPECT_EQ(entry["credentialsAvailable"], c.probe.has_value());
        EXPECT_EQ(entry["cachedIdentityAvailable"], true);
        EXPECT_EQ(timeline.fresh_identity(), c.code == std::string_view("summoner_ready"));
    }
}

TEST(ConnectionTimeline, LogsWhatIsNewAndCountsTheRest) {
    LcuConnectionTimeline timeline;
    std::uint64_t now = 1'000'000;
    auto observe = [&](int status) {
        const auto probe = timeline.begin_connection_probe(true, now);
        const auto seen = classify_connection_probe(Result<Json>(fail(fmt::format("status {}", status))), {});
        return timeline.finish_connection_probe(probe, seen, now++, 1).has_value();
    };
    EXPECT_TRUE(observe(500));
    EXPECT_FALSE(observe(500)) << "a repetition";
    now += 60'000;
    EXPECT_TRUE(observe(500)) << "still so, a minute later";
    EXPECT_EQ(timeline.snapshot()["lastObservation"]["repeatCount"], 3);
    EXPECT_EQ(timeline.snapshot()["lastObservation"]["firstProbeSeq"], 1);

    int logged = 0;
    for (int i = 0; i < 32; ++i) logged += observe(501 + i);
    EXPECT_EQ(logged, 11) << "twelve a minute";
    Json told = timeline.snapshot();
    EXPECT_EQ(told["evictedEvents"], 1);
    EXPECT_EQ(told["recent"].size(), 32u);
    EXPECT_EQ(told["releaseLogLimiter"]["rateLimited"], 21);

    const auto overtaken = timeline.begin_connection_probe(true, now);
    const auto newest = timeline.begin_connection_probe(false, now);
    EXPECT_FALSE(timeline.finish_connection_probe(overtaken, {}, now, 1));
    EXPECT_EQ(timeline.snapshot()["inFlight"]["probeSeq"], newest);
    EXPECT_EQ(timeline.snapshot()["inFlight"]["stage"], "discovery");
}

TEST(BuildPlanCheck, WantsTheChampionToBePicked) {
    struct Case {
        const char* what;
        const char* phase;
        const char* session;
        const char* expected;
    };
    const Case cases[] = {
        {"picked", "ChampSelect",
         R"({"localPlayerCellId":"1","myTeam":[{"cellId":1,"championId":157}],
             "actions":[[{"type":"pick","actorCellId":1,"completed":true}]]})",
         ""},
        {"no picks in this mode", "ChampSelect",
         R"({"localPlayerCellId":1,"myTeam":[{"cellId":1,"championId":"157"}],
             "actions":[{"type":"pick","actorCellId":1}]})",
         ""},
        {"hovered", "ChampSelect",
         R"({"localPlayerCellId":1,"myTeam":[{"cellId":1,"championId":157}],
             "actions":[[{"type":"pick","actorCellId":1,"completed":false}]]})",
         "bp_champion_not_selected"},
        {"another one", "ChampSelect", R"({"localPlayerCellId":1,"myTeam":[{"cellId":1,"championId":2}]})",
         "bp_champion_mismatch"},
        {"none yet", "ChampSelect", R"({"localPlayerCellId":1,"myTeam":[{"cellId":1,"championId":0}]})",
         "bp_champion_not_selected"},
        {"a spectator", "ChampSelect", R"({"localPlayerCellId":"-1","myTeam":[]})", "bp_champion_not_selected"},
        {"in the match", "InProgress", R"({"localPlayerCellId":1})", "bp_champ_select_unavailable"},
        {"no session", "ChampSelect", "null", "bp_champ_select_unavailable"},
    };
    for (const Case& c : cases) {
        const auto checked =
            check_build_plan_champion_selection(157, game_phase_named(c.phase), *parse_json(c.session));
        EXPECT_EQ(checked ? "" : checked.error().text(), c.expected) << c.what;
    }
    EXPECT_EQ(build_plan_config_champion_id(*parse_json(R"({"championId":" 157 "})")), 157);
    EXPECT_EQ(build_plan_config_champion_id(*parse_json(R"({"championId":"157a"})")).error().text(),
              "bp_config_identity_missing");
}

}
}
