/*
 * Checks what is sent to the SGP services and how their failures are told, over a ScriptedLink
 * whose HTTP answers by method and URL. A fetch finds the host by the server key, builds the path
 * that the service expects and sends the token as a bearer header. What goes wrong comes back as
 * an SgpError, which describe_sgp_error turns into text. The last test follows a good answer to an
 * observer, which gets it once the debug settings are stored and a tester has signed in.
 */
#include "services/lcu/sgp.hpp"
#include <gmock/gmock.h>
#include "support/client_link/running_link.hpp"
#include "support/patience.hpp"

namespace tarnivel::lcu {
namespace {

// The token is a word that wouldn't turn up in a log by chance, so the first test can search the
// log for it.
const SgpAccess access{.server_key = "PBE", .entitlements_token = "secret3"};

struct Sent {
    std::string request, body;
    bool operator==(const Sent&) const = default;
};

// At least one request must have been sent, since back() of an empty list is undefined.
Sent last_sent(const ScriptedLink& program) {
    const HttpRequest request = program.http.seen().back();
    return {request.method + " " + request.url, request.body};
}

TEST(Sgp, AsksEachServiceInItsOwnWay) {
    ScriptedLink program;
    ClientLink& link = program.link;
    const Scope& scope = program.scope;
    const SgpAccess japan{"JP", "secret3"}, ionia{"TENCENT_HN1", "secret3"};
    struct Case {
        const char* name;
        // The request is wrapped in a function so that it runs after its answer has been scripted.
        std::function<SgpResult<>()> ask;
        Sent sent;
    };
    // The region is written in lower case in the summoner path (pbe1) and in upper case in a match
    // id (JP1_123, HN1_123). Ids are percent-encoded, so a slash or question mark in one can't
    // change the path: a/../b?c becomes a%2F..%2Fb%3Fc.
    const Case cases[] = {
        {"summoner",
         [&] { return fetch_sgp_summoner(link, scope, access, "a-1"); },
         {"POST https://pbe.sgp.invalid/summoner-ledge/v1/regions/pbe1/summoners/puuids", R"(["a-1"])"}},
        {"ranked, an id that isn't one",
         [&] { return fetch_sgp_ranked_stats(link, scope, access, "a/../b?c"); },
         {"GET https://pbe.sgp.invalid/leagues-ledge/v2/rankedStats/puuid/a%2F..%2Fb%3Fc", ""}},
        {"history",
         [&] { return fetch_sgp_match_history(link, scope, access, "a-1", {.start = 0, .count = 20}); },
         {"GET https://americas.sgp.invalid/match-history-query/v1/products/lol/player/a-1/SUMMARY"
          "?startIndex=0&count=20",
          ""}},
        {"history of a queue",
         [&] {
             // The tag is trimmed before it goes into the query. A tag of blanks, as in the next
             // case, leaves the parameter out altogether.
             return fetch_sgp_match_history(link, scope, access, "a-1", {.start = 50, .count = 50, .tag = " q_420 "});
         },
         {"GET https://americas.sgp.invalid/match-history-query/v1/products/lol/player/a-1/SUMMARY"
          "?startIndex=50&count=50&tag=q_420",
          ""}},
        {"history, blank tag",
         [&] { return fetch_sgp_match_history(link, scope, access, "a-1", {.start = 0, .count = 5, .tag = "  "}); },
         {"GET https://americas.sgp.invalid/match-history-query/v1/products/lol/player/a-1/SUMMARY"
          "?startIndex=0&count=5",
          ""}},
        {"detail",
         [&] { return fetch_sgp_match_detail(link, scope, japan, 123); },
         {"GET https://asia.sgp.invalid/match-history-query/v1/products/lol/JP1_123/DETAILS", ""}},
        {"detail, Chinese server",
         [&] { return fetch_sgp_match_detail(link, scope, ionia, 123); },
         {"GET https://hn1.tencent.sgp.invalid:21019/match-history-query/v1/products/lol/HN1_123/DETAILS", ""}},
    };
    for (const Case& c : cases) {
        // The answer carries the name of the case, so one left over from another case would not
        // pass for it.
        program.http.answer(c.sent.request, Json::array({c.name}));
        EXPECT_EQ(c.ask(), Json::array({c.name})) << c.name;
        // The whole request is compared, body included, so a GET must also have an empty body.
        EXPECT_EQ(last_sent(program), c.sent) << c.name;
        EXPECT_THAT(program.http.seen().back().headers,
                    testing::Contains(testing::Pair("Authorization", "Bearer secret3")));
    }
    // Checked after all the requests above, so none of the seven cases may have written the token
    // to the log.
    EXPECT_EQ(program.log.count("secret3"), 0);
}

TEST(Sgp, TellsWhyThereIsNoAnswer) {
    ScriptedLink program;
    const char* ranked = "GET https://pbe.sgp.invalid/leagues-ledge/v2/rankedStats/puuid/a-1";
    const std::string thousand(1000, 'x');
    struct Case {
        const char* name;
        HttpResponse response;
        std::string described;
    };
    // A 403 gets a fixed text and its body is dropped, while a 500 quotes the first 200 of the
    // 1000 characters.
    const Case cases[] = {
        {"forbidden", {.status = 403, .body = thousand}, "unauthorized (401/403) — token may be stale"},
        {"a long page", {.status = 500, .body = thousand}, "HTTP 500: " + thousand.substr(0, 200)},
    };
    auto ask = [&](const SgpAccess& whom) { return fetch_sgp_ranked_stats(program.link, program.scope, whom, "a-1"); };
    for (const Case& c : cases) {
        program.http.answer(ranked, c.response);
        EXPECT_EQ(describe_sgp_error(ask(access).error()), c.described) << c.name;
    }

    // A good status doesn't make a good answer. The error keeps the 200 and quotes the body, so
    // status alone can't be used to tell success from failure.
    program.http.answer(ranked, {.status = 200, .body = "<html>"});
    const SgpError no_json = ask(access).error();
    EXPECT_EQ(no_json.status, 200);
    EXPECT_THAT(no_json.text, testing::MatchesRegex("invalid JSON response: .+; body=<html>"));

    // Two kinds lose their own name on the way: tls is told as connect, and broken as body.
    const std::pair<std::string_view, const char*> failures[] = {{http_failure::timeout, "network error: timeout"},
                                                                 {http_failure::connect, "network error: connect"},
                                                                 {http_failure::tls, "network error: connect"},
                                                                 {http_failure::broken, "network error: body"},
                                                                 {http_failure::decode, "network error: decode"}};
    for (const auto& [kind, described] : failures) {
        program.http.fail(ranked, kind);
        EXPECT_EQ(describe_sgp_error(ask(access).error()), described);
    }
    // Keys are matched with regard to case, so "pbe" is unknown where "PBE" is found. The error
    // names the key as it was given.
    EXPECT_EQ(describe_sgp_error(ask({"pbe", "secret3"}).error()), "unknown_sgp_server:pbe");
}

TEST(Sgp, ShowsAnswersToDevelopersWhoAskForThem) {
    ScriptedLink program;
    const char* ranked = "GET https://pbe.sgp.invalid/leagues-ledge/v2/rankedStats/puuid/a-1";
    program.http.answer(ranked, Json::object({{"queues", Json::array()}}));
    Queue<Json> captured;
    // Added before the first fetch, so that a record made too early would be caught as well.
    program.link.observers.sgp_response.add([&](const Json& record) { captured.offer(record); });

    ASSERT_TRUE(fetch_sgp_ranked_stats(program.link, program.scope, access, "a-1"));
    program.settings
        .commit_setting_value("minimapDebugOverlay",
                              Json::object({{"debugModeEnabled", true}, {"questRawCaptureEnabled", true}}))
        .value();
    program.sign_in_tester();
    ASSERT_TRUE(fetch_sgp_ranked_stats(program.link, program.scope, access, "a-1"));
    // The wait is bounded, so a record that doesn't come fails the test instead of hanging it.
    const Json record = captured.pop(Scope().within(test::patience)).value();
    EXPECT_EQ(record["kind"], "ranked_stats");
    // The record has the bare URL, so the four characters of "GET " are cut off.
    EXPECT_EQ(record["url"], std::string_view(ranked).substr(4));
    EXPECT_TRUE(record["response"]["queues"].is_array());
    // Two fetches, one record: had the first fetch, made before the settings and the sign-in, been
    // recorded too, a second record would still be waiting here.
    EXPECT_EQ(captured.size(), 0u);
}

}
}
