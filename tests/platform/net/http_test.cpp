#include "platform/net/http.hpp"
#include <gmock/gmock.h>
#include <unistd.h>
#include <filesystem>
#include "base/core/codecs.hpp"
#include "base/core/text.hpp"
#include "platform/net/loopback_server.hpp"
#include "support/certificates.hpp"
#include "support/net/other_server.hpp"
#include "support/net/raw_socket.hpp"
#include "support/net/scripted_http.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

struct Http : testing::Test {
    std::unique_ptr<HttpClient> client = make_http_client();
    std::unique_ptr<LoopbackServer> server;
    std::string base;

    void serve(std::function<HttpResponse(const ServerRequest&)> answer, bool tls = false) {
        const auto& identity = test::local_certificate();
        LoopbackServerOptions options{.http = std::move(answer)};
        if (tls) options.tls = ServerIdentity{identity.certificate, identity.key};
        server = LoopbackServer::start(std::move(options)).value();
        base = fmt::format("{}://127.0.0.1:{}", tls ? "https" : "http", server->port());
    }
    std::string outcome(HttpRequest request) {
        auto response = client->send(Scope(), std::move(request));
        return response ? fmt::format("{} {}", response->status, response->body) : response.error().cause();
    }
};

TEST_F(Http, SendsAndReceives) {
    serve([](const ServerRequest& request) {
        return HttpResponse{.status = 201,
                            .headers = {{"X-A", "b"}},
                            .body = fmt::format("{} {} {} {}", request.method, request.target,
                                                request.header("x-c").value_or("-"), request.body)};
    });
    HttpRequest request{.method = "POST", .url = base + "/p?q=1", .headers = {{"X-C", "d"}}};
    auto response = client->send(Scope(), request.json(Json::object({{"k", 1}}))).value();
    EXPECT_EQ(response.body, R"(POST /p?q=1 d {"k":1})");
    EXPECT_EQ(response.status, 201);
    EXPECT_EQ(response.header("x-a"), "b");
}

TEST_F(Http, ASecretWithALineBreakSendsNothingElse) {
    serve([](const ServerRequest&) { return HttpResponse{.status = 200}; });
    EXPECT_EQ(outcome({.url = base, .headers = {{"Authorization", "a\r\nX-Admin: 1"}}}),
              "request: line break in a header");
}

TEST_F(Http, GoesThroughTheSystemsProxyWhereItMay) {
    serve([](const ServerRequest& request) { return HttpResponse{.status = 200, .body = request.target}; });
    const test::Variable proxy("http_proxy", base);
    const test::Variable exceptions("no_proxy", std::nullopt);
    EXPECT_EQ(outcome({.url = "http://a.invalid/x"}), "200 http://a.invalid/x");
    EXPECT_EQ(outcome({.url = "http://a.invalid/x", .system_proxy = false}), "connect");
    EXPECT_EQ(outcome({.url = base + "/x"}), "200 /x");
}

TEST_F(Http, ChecksCertificatesAsAsked) {
    serve([](const ServerRequest&) { return HttpResponse{.status = 200, .body = "hi"}; }, true);
    const std::string& authority = test::local_certificate().certificate;
    EXPECT_EQ(outcome({.url = base}), "tls");
    EXPECT_EQ(outcome({.url = base, .certificates = {CertificateRule::Kind::only, authority}}), "200 hi");
    EXPECT_EQ(outcome({.url = base, .certificates = {CertificateRule::Kind::unchecked}}), "200 hi");
    EXPECT_EQ(outcome({.url = "https://example.org", .certificates = {CertificateRule::Kind::unchecked}}),
              "request: certificates may stay unchecked only on this machine");
}

TEST_F(Http, FollowsOnlyAllowedRedirects) {
    serve([&](const ServerRequest& request) -> HttpResponse {
        if (request.path() == "/end")
            return {.status = 200, .body = std::string(request.header("authorization").value_or("none"))};
        if (request.path() == "/away")
            return {.status = 302, .headers = {{"Location", fmt::format("http://localhost:{}/end", server->port())}}};
        return {.status = 302, .headers = {{"Location", request.path() == "/loop" ? "/loop" : "/end"}}};
    });
    const HttpHeaders secret{{"Authorization", "s"}};
    EXPECT_EQ(outcome({.url = base + "/a", .headers = secret}), "302 ");
    EXPECT_EQ(outcome({.url = base + "/a", .headers = secret, .redirects = 3}), "200 s");
    EXPECT_EQ(outcome({.url = base + "/away", .headers = secret, .redirects = 3}), "200 none");
    EXPECT_EQ(outcome({.url = base + "/loop", .redirects = 3}), "redirect");
    auto only_here = [](const Url& url) { return url.host == "127.0.0.1" ? Result<>() : Result<>(fail("refused")); };
    EXPECT_EQ(outcome({.url = base + "/away", .redirects = 3, .allow = only_here}), "refused");
}

TEST_F(Http, LimitsAndStreamsBodies) {
    const std::string body(5 << 20, 'x');
    serve([&](const ServerRequest& request) -> HttpResponse {
        if (request.path() == "/zip")
            return {.status = 200, .headers = {{"Content-Encoding", "gzip"}}, .body = gzip("hello")};
        return {.status = request.path() == "/bad" ? 500 : 200, .body = body};
    });
    EXPECT_EQ(outcome({.url = base, .limits = {.body = 1 << 20}}), "too_large");
    EXPECT_EQ(outcome({.url = base + "/zip"}), "200 hello");
    EXPECT_EQ(outcome({.url = base + "/zip", .decoded = false}), "200 " + gzip("hello"));

    std::string streamed;
    auto receive = [&](std::string_view piece) {
        streamed += piece;
        return Result<>();
    };
    EXPECT_EQ(outcome({.url = base, .receive = receive}), "200 ");
    EXPECT_EQ(streamed, body);
    auto refuse = [](std::string_view) { return Result<>(fail("disk full")); };
    EXPECT_EQ(outcome({.url = base, .receive = refuse}), "disk full");
    EXPECT_EQ(outcome({.url = base + "/bad", .receive = refuse}), "500 " + body);
}

TEST_F(Http, HandsOverTheHeadOfTheFinalAnswerFirst) {
    serve([](const ServerRequest& request) -> HttpResponse {
        if (request.path() == "/a") return {.status = 302, .headers = {{"Location", "/b"}}};
        if (request.path() == "/nowhere") return {.status = 302};
        return {.status = 200, .headers = {{"Transfer-Encoding", "chunked"}}, .body = "hello"};
    });
    std::string heard;
    const auto send = [&](const char* path, Result<> answer) {
        heard.clear();
        HttpRequest request{.url = base + path, .redirects = 1};
        request.answered = [&](const HttpResponse& head) {
            heard += fmt::format("{} {} {}|", head.status, Url::parse(head.url)->path,
                                 head.header("transfer-encoding").value_or("-"));
            return answer;
        };
        request.receive = [&](std::string_view piece) {
            heard += piece;
            return Result<>();
        };
        return outcome(std::move(request));
    };
    EXPECT_EQ(send("/a", {}), "200 ");
    EXPECT_EQ(heard, "200 /b chunked|hello");
    EXPECT_EQ(send("/a", fail("not wanted")), "not wanted");
    EXPECT_EQ(heard, "200 /b chunked|");
    EXPECT_EQ(send("/nowhere", {}), "302 ");
    EXPECT_EQ(heard, "302 /nowhere -|");
}

TEST_F(Http, TellsFailuresApart) {
    serve([](const ServerRequest&) { return HttpResponse{.status = 404, .body = "{"}; });
    EXPECT_EQ(client->get_json(Scope(), {.url = base}).error().text(), "status 404");
    server.reset();
    EXPECT_EQ(outcome({.url = base}), "connect");
}

// What the game shows is as old as its maker's authority, and was never meant for an address.
TEST_F(Http, TakesOldCertificatesOfLocalServersFromTheirMakerAlone) {
    using enum test::OldAuthority::Signature;
    const test::OldAuthority authority, another;
    const auto outcome_with = [&](const test::Certificate& shown, std::string local_name) {
        const test::TemporaryFolder folder;
        const std::string script =
            "const read = require('fs').readFileSync;"
            "require('https').createServer({ key: read('key'), cert: read('certificate'), ciphers: "
            "'DEFAULT@SECLEVEL=0' },"
            "  (_, answer) => answer.end('hi')).listen(0, '127.0.0.1', function () { console.log(this.address().port) "
            "})";
        folder.write("key", shown.key);
        folder.write("certificate", shown.certificate);
        auto running =
            ChildProcess::start({.path = "node", .arguments = {"-e", script}, .folder = folder.path()}).value();
        const std::string port = running.read_output(Scope().within(test::patience)).value();
        return outcome({.url = fmt::format("https://127.0.0.1:{}/", trim(port)),
                        .certificates = {CertificateRule::Kind::only, authority.certificate(), std::move(local_name)}});
    };
    constexpr const char* newer = "DNS:localhost,IP:127.0.0.1";
    for (const auto signature : {sha1, sha256})
        for (const char* names : {static_cast<const char*>(nullptr), newer})
            EXPECT_EQ(outcome_with(authority.issue("rclient", names, signature), "rclient"), "200 hi")
                << (signature == sha1 ? "SHA-1 " : "SHA-256 ") << (names ? names : "");
    EXPECT_EQ(outcome_with(authority.issue("other", newer, sha1), "rclient"), "200 hi");

    EXPECT_EQ(outcome_with(authority.issue("other", nullptr, sha256), "rclient"), "tls");
    EXPECT_EQ(outcome_with(authority.issue("other", "DNS:other,IP:127.0.0.2", sha256), "rclient"), "tls");
    EXPECT_EQ(outcome_with(another.issue("rclient", newer, sha256), "rclient"), "tls") << "another authority's";
    EXPECT_EQ(outcome_with(test::local_certificate(), "rclient"), "tls") << "its own";
    EXPECT_EQ(outcome_with(authority.issue("rclient", newer, sha1), ""), "tls") << "others keep the strict rule";
    EXPECT_EQ(outcome({.url = "https://example.org", .certificates = {CertificateRule::Kind::only, "", "rclient"}}),
              "request: certificates may stay unchecked only on this machine");
}

// Whoever listens first on a port that the program knows would learn what it says there.
TEST_F(Http, SpeaksOnThisMachineToThePlayersOwnProgramsAlone) {
    using enum test::Owner;
    const auto ask = [&](const char* host, const char* address, test::Owner owner) {
        const test::OtherServer other(owner, address);
        return outcome({.url = fmt::format("http://{}:{}/", host, other.port)});
    };
    EXPECT_EQ(ask("127.0.0.1", "127.0.0.1", player), "200 hi");
    EXPECT_EQ(ask("127.0.0.1", "0.0.0.0", player), "200 hi");
    if (fs::exists("/proc/net/if_inet6")) {
        EXPECT_EQ(ask("127.0.0.1", "::", player), "200 hi") << "for both kinds of address";
        EXPECT_EQ(ask("[::1]", "::1", player), "200 hi");
    }
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    EXPECT_EQ(ask("127.0.0.1", "127.0.0.1", stranger), "connect");
    EXPECT_EQ(ask("localhost", "0.0.0.0", stranger), "connect");
}

TEST_F(Http, TheServerAnswersWhenItCan) {
    Queue<HttpReply> waiting;
    server = LoopbackServer::start({.http_later = [&](const ServerRequest&, HttpReply reply) {
                 waiting.offer(std::move(reply));
             }}).value();
    base = fmt::format("http://127.0.0.1:{}", server->port());
    std::string first;
    std::jthread asking([&] { first = outcome({.url = base}); });
    const HttpReply reply = waiting.pop(Scope().within(test::patience)).value();
    reply({.status = 200, .headers = {{"Connection", "close"}}, .body = "one"});
    reply({.status = 200, .body = "two"});
    asking.join();
    EXPECT_EQ(first, "200 one");

    std::jthread asking_again([&] { first = outcome({.url = base}); });
    const HttpReply late = waiting.pop(Scope().within(test::patience)).value();
    server.reset();
    late({.status = 200});
    asking_again.join();
    EXPECT_EQ(first, "broken");
}

TEST_F(Http, TheServerRefusesWhatIsNoRequest) {
    server = LoopbackServer::start({.request_within = 20ms, .unreadable = {.status = 400, .body = "what?"}}).value();
    for (const std::string& request : {std::string("\r\n\r\nnonsense\r\n\r\n"), std::string("GET / HT"),
                                       "GET / HTTP/1.1\r\nA: " + std::string(9000, 'a') + "\r\n\r\n", std::string()}) {
        test::RawSocket asking(server->port());
        asking.send(request);
        EXPECT_TRUE(asking.receive_up_to("what?").starts_with("HTTP/1.1 400 Bad Request\r\n")) << request;
        EXPECT_TRUE(asking.ended());
    }
}

TEST(ScriptedHttpClient, KeepsTheRulesOfTheRealOne) {
    test::ScriptedHttp http;
    http.answer("GET https://a.example/old", {.status = 302, .headers = {{"Location", "/new?x=1"}}});
    http.answer("GET https://a.example/new", Json::array({1}));
    EXPECT_EQ(http.get_json(Scope(), {.url = "https://a.example/old", .redirects = 1}), Json::array({1}));
    EXPECT_EQ(status_of(http.get_json(Scope(), {.url = "https://a.example/old"}).error()), 302);
    EXPECT_EQ(http.send(Scope(), {.url = "https://a.example/new", .limits = {.body = 2}}).error().cause(), "too_large");
    EXPECT_EQ(http.send(Scope(), {.url = "https://a.example/"}).error().cause(), "connect");
    EXPECT_EQ(http.times_seen("GET https://a.example/new"), 2);

    http.hold("GET https://a.example/new");
    EXPECT_EQ(http.send(Scope().within(1ms), {.url = "https://a.example/new"}).error().cause(), http_failure::timeout);
}

// A server that takes the request and never answers.
struct Silence {
    std::stop_source release;
    HttpResponse operator()(const ServerRequest&) const {
        static_cast<void>(Scope(system_clock(), release.get_token()).sleep(20s));
        return {.status = 200};
    }
};

TEST_F(Http, EndsWhenItsScopeOrItsLimitDoes) {
    Silence silence;
    serve(silence);
    EXPECT_EQ(outcome({.url = base, .limits = {.total = 50ms}}), http_failure::timeout);
    test::RawListener half;
    std::jthread answering([&] {
        test::RawSocket asking = half.accept();
        asking.receive_up_to("\r\n\r\n");
        asking.send("HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nhalf");
        asking.ended();
    });
    EXPECT_EQ(outcome({.url = fmt::format("http://127.0.0.1:{}", half.port()), .limits = {.total = 50ms}}),
              http_failure::timeout);

    // The best of a few, because other tests keep the machine busy.
    auto fastest = Duration::max();
    for (int round = 0; round < 5; ++round) {
        TaskPool tasks;
        Signal started;
        std::string cause;
        Task task = tasks.start("request", [&](Scope& scope) {
            started.raise();
            cause = client->send(scope, {.url = base}).error().cause();
        });
        ASSERT_TRUE(started.wait(Scope()));
        const auto before = std::chrono::steady_clock::now();
        task.request_stop();
        task.join();
        fastest = std::min(fastest, std::chrono::steady_clock::now() - before);
        EXPECT_EQ(cause, cancelled);
    }
    EXPECT_LT(fastest, 100ms);
    silence.release.request_stop();
}

}
}
