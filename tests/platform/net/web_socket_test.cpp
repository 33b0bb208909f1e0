#include "platform/net/web_socket.hpp"
#include <gmock/gmock.h>
#include <random>
#include "platform/net/loopback_server.hpp"
#include "support/certificates.hpp"

namespace tarnivel {
namespace {

using namespace std::chrono_literals;

struct WebSockets : testing::Test {
    std::unique_ptr<LoopbackServer> server;

    void serve(WebSocketRules rules, bool tls = false) {
        const auto& identity = test::local_certificate();
        LoopbackServerOptions options{.web_socket = std::move(rules)};
        if (tls) options.tls = ServerIdentity{identity.certificate, identity.key};
        server = LoopbackServer::start(std::move(options)).value();
    }
    Result<std::unique_ptr<WebSocketClient>> connect(std::string path = "/", WebSocketRequest request = {}) {
        request.url = fmt::format("{}://127.0.0.1:{}{}", request.certificates.authority.empty() ? "ws" : "wss",
                                  server->port(), path);
        return WebSocketClient::connect(Scope(), std::move(request));
    }
};

TEST_F(WebSockets, SpeakBothWaysInOrder) {
    serve({.refuse = [](const ServerRequest& request) -> std::optional<int> {
               return request.header("authorization") == "s" ? std::nullopt : std::optional(401);
           },
           .opened =
               [](const WebSocketHandle& client, const ServerRequest& request) {
                   client->send(std::make_shared<const std::string>("queued meanwhile"));
                   return std::vector<std::string>{"first", request.query("a").value_or("")};
               },
           .text = [](const WebSocketHandle& client,
                      std::string text) { client->send(std::make_shared<const std::string>("<" + text + ">")); }},
          true);
    const CertificateRule rule{CertificateRule::Kind::only, test::local_certificate().certificate};
    EXPECT_EQ(connect("/", {.certificates = rule}).error().text(), "status 401");
    auto client = connect("/x?a=b", {.headers = {{"Authorization", "s"}}, .certificates = rule}).value();
    for (const char* expected : {"first", "b", "queued meanwhile"}) EXPECT_EQ(client->read(Scope()), expected);
    for (int i = 0; i < 100; ++i) ASSERT_TRUE(client->write(Scope(), std::to_string(i)));
    for (int i = 0; i < 100; ++i) ASSERT_EQ(client->read(Scope()), fmt::format("<{}>", i));
    EXPECT_EQ(client->read(Scope().within(10ms)).error().cause(), timed_out);
    server.reset();
    EXPECT_EQ(client->read(Scope()).error().cause(), http_failure::broken);  // it went without a word
}

TEST_F(WebSockets, DropAClientThatNeverReads) {
    std::vector<WebSocketHandle> clients;
    Queue<std::string> closed;
    Signal opened;
    serve({.opened =
               [&](const WebSocketHandle& client, const ServerRequest&) {
                   clients.push_back(client);
                   opened.raise();
                   return std::vector<std::string>();
               },
           .closed = [&](const WebSocketHandle&, std::string_view) { closed.offer("closed"); },
           .queue_limit = 8 << 20});
    // Its one thread can't read on while the test holds the messages back: nobody takes them, so memory would grow.
    auto client = connect("/", {.message_limit = 100}).value();
    ASSERT_TRUE(opened.wait(Scope()));
    const auto text = std::make_shared<const std::string>(1 << 20, 'x');
    int sent = 0;
    while (sent < 10'000 && clients[0]->send(text)) ++sent;
    EXPECT_LT(sent, 10'000);
    EXPECT_TRUE(closed.pop(Scope().within(10s)));
    EXPECT_FALSE(clients[0]->send(text));
    clients.clear();
}

TEST_F(WebSockets, GiveUpOnAServerThatDoesNotAnswer) {
    serve({.refuse = [](const ServerRequest&) -> std::optional<int> {
        std::this_thread::sleep_for(300ms);
        return {};
    }});
    auto fastest = Duration::max();
    for (int round = 0; round < 5; ++round) {
        const auto before = std::chrono::steady_clock::now();
        EXPECT_EQ(connect("/", {.connect = 30ms}).error().cause(), timed_out);
        fastest = std::min(fastest, std::chrono::steady_clock::now() - before);
    }
    EXPECT_LT(fastest, 130ms);
}

// Whatever bytes a client sends, others are served on.
TEST_F(WebSockets, SurviveBadFrames) {
    std::atomic<int> closed = 0;
    serve({.text = [](const WebSocketHandle& client,
                      std::string text) { client->send(std::make_shared<const std::string>(text)); },
           .closed = [&](const WebSocketHandle&, std::string_view) { ++closed; }});
    // A server of ours sends the bytes, and our client has to stand them as well.
    std::mt19937 random(3);
    std::vector<WebSocketHandle> peers;
    Signal opened;
    auto hostile = LoopbackServer::start(
                       {.web_socket = WebSocketRules{.opened =
                                                         [&](const WebSocketHandle& client, const ServerRequest&) {
                                                             peers.push_back(client);
                                                             opened.raise();
                                                             return std::vector<std::string>();
                                                         }}})
                       .value();
    for (int round = 0; round < 60; ++round) {
        auto client = WebSocketClient::connect(
                          Scope(), {.url = fmt::format("ws://127.0.0.1:{}/", hostile->port()), .message_limit = 1000})
                          .value();
        ASSERT_TRUE(opened.wait(Scope()));
        std::string bytes;
        for (unsigned count = random() % 40 + 2; count > 0; --count) bytes += static_cast<char>(random());
        peers.back()->send_raw(bytes);
        static_cast<void>(client->read(Scope().within(5ms)));
    }
    peers.clear();
    auto client = connect().value();
    ASSERT_TRUE(client->write(Scope(), "still here"));
    EXPECT_EQ(client->read(Scope()), "still here");
}

}
}
