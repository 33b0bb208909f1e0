/*
 * Runs WebSocketClient and LoopbackServer against each other, and each of them against raw sockets
 * that can send broken or partial frames. The fixture owns the server, and a test calls serve()
 * before connect(), which takes the port from it. Handlers pass their handles and events back
 * through a queue, a signal or a lock, so the tests wait for what happened instead of sleeping.
 * Tests of waiting compare the cause of the error, which tells a time limit, a stop, a goodbye and
 * a broken connection apart.
 */
#include "platform/net/web_socket.hpp"
#include <gmock/gmock.h>
#include <random>
#include "platform/net/loopback_server.hpp"
#include "support/captured.hpp"
#include "support/certificates.hpp"
#include "support/net/other_server.hpp"
#include "support/net/raw_socket.hpp"
#include "support/patience.hpp"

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
        // The scheme follows from the certificate rule, so a request with a certificate needs a
        // server started with tls. A url already in the request is overwritten.
        request.url = fmt::format("{}://127.0.0.1:{}{}", request.certificates.authority.empty() ? "ws" : "wss",
                                  server->port(), path);
        return WebSocketClient::connect(Scope(), std::move(request));
    }
};

TEST_F(WebSockets, SpeakBothWaysInOrder) {
    // An empty optional lets the client in; a number is the status it is refused with.
    serve({.refuse = [](const ServerRequest& request) -> std::optional<int> {
               return request.header("authorization") == "s" ? std::nullopt : std::optional(401);
           },
           .opened =
               [](const WebSocketHandle& client, const ServerRequest& request) {
                   // Sent before the handler returns and yet read last: the returned texts go out
                   // ahead of those queued through the handle.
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
    // All hundred are written before one echo is read, so the echoes have to pile up without loss
    // or change of order.
    for (int i = 0; i < 100; ++i) ASSERT_TRUE(client->write(Scope(), std::to_string(i)));
    for (int i = 0; i < 100; ++i) ASSERT_EQ(client->read(Scope()), fmt::format("<{}>", i));
    EXPECT_EQ(client->read(Scope().within(10ms)).error().cause(), timed_out);
    server.reset();
    EXPECT_EQ(client->read(Scope()).error().cause(), http_failure::broken);  // it went without a word
}

SharedText shared(std::string text) { return std::make_shared<const std::string>(std::move(text)); }

TEST_F(WebSockets, DropAClientThatNeverReads) {
    Queue<WebSocketHandle> opened;
    Signal closed;
    serve({.opened =
               [&](const WebSocketHandle& client, const ServerRequest&) {
                   opened.offer(client);
                   return std::vector<std::string>();
               },
           .closed = [&](const WebSocketHandle&, std::string_view) { closed.raise(); },
           .queue_limit = 8 << 20});
    test::RawSocket silent(server->port());
    silent.ask_for_web_socket();
    const WebSocketHandle handle = opened.pop(Scope().within(test::patience)).value();
    // With 1 MiB for each text and a limit of 8 MiB, eight must fit. The system's socket buffers
    // take some more, so the exact number is open and only has to stay below 100.
    const SharedText text = shared(std::string(1 << 20, 'x'));
    int sent = 0;
    while (sent < 100 && handle->send(text)) ++sent;
    EXPECT_GE(sent, 8);
    EXPECT_LT(sent, 100);
    EXPECT_TRUE(closed.wait(Scope().within(test::patience)));
    // After the drop a handle still works as an object, but send() says false.
    EXPECT_FALSE(handle->send(text));
}

TEST_F(WebSockets, AHandleMayOutliveItsServer) {
    Queue<WebSocketHandle> opened;
    serve({.opened = [&](const WebSocketHandle& client, const ServerRequest&) {
        opened.offer(client);
        return std::vector<std::string>();
    }});
    auto client = connect().value();
    const WebSocketHandle handle = opened.pop(Scope().within(test::patience)).value();
    // Goes on sending while the server is destroyed below, so that the two overlap. The thread is
    // declared after the handle and is therefore stopped and joined before the handle goes.
    std::jthread sender([&](const std::stop_token& stop) {
        while (!stop.stop_requested()) handle->send(shared("x"));
    });
    // Once an "x" has arrived, the sender is known to be at work.
    ASSERT_EQ(client->read(Scope().within(test::patience)), "x");
    server.reset();
    handle->close();
}

TEST_F(WebSockets, GiveUpOnAServerThatDoesNotAnswer) {
    test::RawListener silent;
    // The scope has no limit here, so the 30 ms of the request must end the attempt. Its cause is
    // http_failure::timeout, not the timed_out that a scope's own limit gives.
    const WebSocketRequest request{.url = fmt::format("ws://127.0.0.1:{}/", silent.port()), .connect = 30ms};
    const auto before = std::chrono::steady_clock::now();
    EXPECT_EQ(WebSocketClient::connect(Scope(), request).error().cause(), http_failure::timeout);
    EXPECT_LT(std::chrono::steady_clock::now() - before, 5s);
}

// How long a task that waits in `body` takes to end once it is told to, and what it failed with.
std::pair<Duration, std::string> stop_while(const std::function<Error(const Scope&)>& body) {
    TaskPool tasks;
    Signal started;
    std::string cause;
    const Task task = tasks.start("waits", [&](Scope& scope) {
        // Raised before the body begins to wait, so the stop may come shortly before the wait or
        // in the midst of it. Both must end it.
        started.raise();
        cause = body(scope).cause();
    });
    static_cast<void>(started.wait(Scope()));
    const auto before = std::chrono::steady_clock::now();
    task.request_stop();
    // The task writes `cause`, so it may be read only after this join.
    task.join();
    return {std::chrono::steady_clock::now() - before, cause};
}

// The League client's port may be another user's by now, and the request says its password.
TEST_F(WebSockets, SayNothingToAnotherUsersServer) {
    using enum test::Owner;
    const auto ask = [](test::Owner owner) {
        test::OtherServer other(owner);
        const auto client = WebSocketClient::connect(
            Scope(), {.url = fmt::format("ws://127.0.0.1:{}/", other.port), .headers = {{"Authorization", "secret"}}});
        // When nothing is expected the wait is spent in full, hence the shorter one for the
        // stranger. The player's line must come, so it gets the patient one.
        return fmt::format("{}, {}", client ? "" : client.error().cause(),
                           other.next_line(Scope().within(owner == player ? test::patience : 500ms)));
    };
    EXPECT_EQ(ask(player), "broken, secret");
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    EXPECT_EQ(ask(stranger), "connect, nothing");
}

TEST_F(WebSockets, AStopEndsEveryWait) {
    // It accepts no WebSocket, so connect() hangs until the stop arrives.
    test::RawListener silent;
    auto [connecting, why] = stop_while([&](const Scope& scope) {
        return WebSocketClient::connect(scope, {.url = fmt::format("ws://127.0.0.1:{}/", silent.port())}).error();
    });
    EXPECT_LT(connecting, 5s);
    EXPECT_EQ(why, cancelled);

    // With no handlers set the server sends nothing, which leaves the read waiting.
    serve({});
    auto client = connect().value();
    auto [reading, why_read] = stop_while([&](const Scope& scope) { return client->read(scope).error(); });
    EXPECT_LT(reading, 5s);
    EXPECT_EQ(why_read, cancelled);
}

TEST_F(WebSockets, ReadWhatComesInPieces) {
    test::RawListener listener;
    std::unique_ptr<WebSocketClient> client;
    std::jthread connecting([&] {
        client = WebSocketClient::connect(Scope(), {.url = fmt::format("ws://127.0.0.1:{}/", listener.port())}).value();
    });
    test::RawSocket peer = listener.accept_web_socket();
    // The other thread assigns `client`, so nobody may touch it before this join.
    connecting.join();

    // 0x81 is a whole text frame and 0x05 its length, but only two of the five bytes come now.
    peer.send("\x81\x05he");
    // Running out of time must not lose the "he" already received: a later read gives "hello" in
    // one piece.
    EXPECT_EQ(client->read(Scope().within(10ms)).error().cause(), timed_out);
    // A ping between two fragments: answered once, by itself, though nobody reads.
    peer.send("llo\x01\x03one\x89\x02hi");
    // Two bytes of header, four of mask and two of payload make eight. 0x8a is a pong, and 0x82 is
    // the mask bit with length 2. The payload starts at index 6 and is unmasked with the byte at
    // index 2.
    const std::string pong = peer.receive(8);
    EXPECT_EQ(pong.substr(0, 2), "\x8a\x82");
    EXPECT_EQ(pong[6] ^ pong[2], 'h');
    // 0x01 above began a text without ending it; 0x80 is the last continuation, so "one" and "two"
    // become a single message.
    peer.send("\x80\x03two");
    EXPECT_EQ(client->read(Scope().within(test::patience)), "hello");
    EXPECT_EQ(client->read(Scope().within(test::patience)), "onetwo");

    client.reset();  // and nothing else came but a goodbye
    // 0x88 is a close frame. A second pong would stand here in its place.
    EXPECT_EQ(peer.receive(2), "\x88\x82");
}

TEST_F(WebSockets, TellAGoodbyeFromABreak) {
    test::RawListener listener;
    // 0x03e8 is 1000, the code for a normal close. The other frame promises five bytes and brings
    // two before the connection ends.
    for (const auto& [last, cause] : {std::pair("\x88\x02\x03\xe8", "closed"), std::pair("\x81\x05he", "broken")}) {
        // The accepted socket is a temporary and is gone once the bytes are sent.
        std::jthread server_side([&, last = last] { listener.accept_web_socket().send(last); });
        auto client =
            WebSocketClient::connect(Scope(), {.url = fmt::format("ws://127.0.0.1:{}/", listener.port())}).value();
        EXPECT_EQ(client->read(Scope().within(test::patience)).error().cause(), cause);
    }
}

std::string random_bytes_of(std::mt19937& random) {
    std::string bytes;
    // The remainder is 0 to 39, so there are 2 to 41 bytes. A seeded mt19937 gives the same
    // numbers everywhere, which makes a failing round repeatable.
    for (unsigned count = random() % 40 + 2; count > 0; --count) bytes += static_cast<char>(random());
    return bytes;
}

// Whatever bytes a client sends, others are served on.
TEST_F(WebSockets, TheServerSurvivesBadFrames) {
    Queue<std::string> closed;
    serve({.text = [](const WebSocketHandle& client, std::string text) { client->send(shared(std::move(text))); },
           .closed = [&](const WebSocketHandle&, std::string_view error) { closed.offer(std::string(error)); },
           .message_limit = 1000});
    std::mt19937 random(3);
    for (int round = 0; round < 200; ++round) {
        test::RawSocket hostile(server->port());
        // Every fourth round sends its bytes where an HTTP request should be. The odd rounds,
        // which do ask for a WebSocket, start with a final frame of some opcode that announces
        // four masked bytes.
        if (round % 4 != 0) hostile.ask_for_web_socket();
        // Half of them look like frames for a while.
        if (round % 2 != 0) hostile.send(std::string(1, static_cast<char>(0x80 | (random() % 16))) + "\x84");
        hostile.send(random_bytes_of(random));
    }
    auto client = connect().value();
    ASSERT_TRUE(client->write(Scope(), "still here"));
    EXPECT_EQ(client->read(Scope().within(test::patience)), "still here");
    // Only the rounds that asked for a WebSocket have one to close: 200 less 50 is 150. The good
    // client is still open and adds none.
    for (int i = 0; i < 150; ++i) EXPECT_TRUE(closed.pop(Scope().within(test::patience)));
}

TEST_F(WebSockets, TheClientSurvivesBadFrames) {
    std::mt19937 random(3);
    test::RawListener hostile;
    for (int round = 0; round < 60; ++round) {
        // Joined at the end of each round, so only one thread at a time draws from `random`.
        std::jthread server_side([&] { hostile.accept_web_socket().send(random_bytes_of(random)); });
        auto client = WebSocketClient::connect(
                          Scope(), {.url = fmt::format("ws://127.0.0.1:{}/", hostile.port()), .message_limit = 1000})
                          .value();
        // Bytes that happen to form a text are read and dropped. The loop ends with the first
        // error, at the latest when the peer is gone.
        while (client->read(Scope().within(test::patience))) {
        }
    }
}

TEST_F(WebSockets, AHandlersDefectEndsNothing) {
    const test::CapturedFailures failures;
    serve({.text = [](const WebSocketHandle& client, std::string text) {
        if (text == "bad") throw std::runtime_error("defect");
        client->send(shared(std::move(text)));
    }});
    auto client = connect().value();
    ASSERT_TRUE(client->write(Scope(), "bad"));
    ASSERT_TRUE(client->write(Scope(), "good"));
    // "bad" has no echo, so the first text to come back is the one after it.
    EXPECT_EQ(client->read(Scope().within(test::patience)), "good");
    // Needs no wait of its own: with "good" answered, the failure before it has been reported.
    EXPECT_EQ(failures.all().size(), 1u);
}

// Long texts for many, while one of them never reads.
TEST_F(WebSockets, BroadcastsReachEveryoneWhoReads) {
    // 200 texts of about 50,000 bytes make some 10 MB for each client. That stays under the limit
    // of 16 MiB, so a reader that starts only after the last text isn't dropped.
    constexpr int readers = 20, texts = 200;
    Guarded<std::vector<WebSocketHandle>> handles;
    serve({.opened =
               [&](const WebSocketHandle& client, const ServerRequest&) {
                   handles.lock()->push_back(client);
                   return std::vector<std::string>{"welcome"};
               },
           .queue_limit = 16 << 20});
    test::RawSocket silent(server->port());
    silent.ask_for_web_socket();
    std::vector<std::unique_ptr<WebSocketClient>> clients;
    for (int i = 0; i < readers; ++i) {
        clients.push_back(connect().value());
        // The handler stores the handle before it returns "welcome", so after this read the client
        // is sure to be among those sent to.
        ASSERT_EQ(clients.back()->read(Scope().within(test::patience)), "welcome");
    }
    for (int i = 0; i < texts; ++i) {
        // One string is built for each round, and all handles are given the same pointer to it.
        const SharedText text = shared(std::to_string(i) + std::string(50'000, 'x'));
        const auto all = handles.lock();
        for (const auto& handle : *all) handle->send(text);
    }
    for (auto& client : clients)
        for (int i = 0; i < texts; ++i) {
            const auto text = client->read(Scope().within(test::patience));
            // The "x" ends the number; without it text 10 would pass for text 1.
            ASSERT_TRUE(text && text->starts_with(std::to_string(i) + "x")) << i;
        }
}

}
}
