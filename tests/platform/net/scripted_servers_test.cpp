/*
 * Checks the helpers that other tests lean on: a backend with prepared answers, a fake game and a
 * socket listener. They are driven through a real client or server, so what counts is what comes
 * over the wire. Answers are changed while a server runs, and the next request has to see the
 * change.
 */
#include <gmock/gmock.h>
#include "support/certificates.hpp"
#include "support/net/scripted_game.hpp"
#include "support/net/socket_listener.hpp"
#include "support/patience.hpp"

namespace tarnivel {
namespace {

TEST(ScriptedServers, AnswerWhatTheTestSays) {
    test::ScriptedServer backend;
    const auto http = make_http_client();
    EXPECT_EQ(http->send(Scope(), {.url = backend.url("/a")})->status, 404);
    backend.answer("GET /a", Json::array({1}));
    // The answer that names a query goes before the one for the bare path: "?x=1" gets 503, while
    // "?y=2" falls back to "GET /a".
    backend.answer("GET /a?x=1", {.status = 503});
    EXPECT_EQ(http->get_json(Scope(), {.url = backend.url("/a?y=2")}), Json::array({1}));
    EXPECT_EQ(http->send(Scope(), {.url = backend.url("/a?x=1")})->status, 503);
    // Requests are counted by path whatever their query, and the one that got 404 counts too.
    EXPECT_EQ(backend.times_seen("GET /a"), 3);

    // The fourth request is kept waiting until the other thread has seen it arrive and gives the
    // new answer.
    backend.hold("GET /a");
    std::jthread later([&] {
        EXPECT_TRUE(backend.wait_for("GET /a", 4));
        backend.answer("GET /a", Json("late"));
    });
    EXPECT_EQ(http->get_json(Scope().within(test::patience), {.url = backend.url("/a")}), Json("late"));
}

TEST(ScriptedServers, TheGameShowsItsMatch) {
    test::ScriptedGame game(0);
    const auto http = make_http_client();
    const HttpRequest request{
        .url = game.url("/liveclientdata/allgamedata"),
        .certificates = {CertificateRule::Kind::only, test::local_certificate().certificate},
    };
    EXPECT_EQ(http->get_json(Scope(), request)->at_pointer("/gameData/gameTime").as_f64(), 60.0);
    Json next = game.match();
    next.member("gameData").set("gameTime", 61.5);
    game.show(next);
    EXPECT_EQ(http->get_json(Scope(), request), next);
}

TEST(ScriptedServers, AListenerFindsMessagesByTheirType) {
    const auto server = LoopbackServer::start(
        {.web_socket = WebSocketRules{
             .opened =
                 [](const WebSocketHandle&, const ServerRequest&) {
                     return std::vector<std::string>{R"({"type":"A","data":1})", R"({"type":"B","data":2})"};
                 },
             .text = [](const WebSocketHandle& client,
                        std::string text) { client->send(std::make_shared<const std::string>(std::move(text))); }}});
    test::SocketListener listener((*server)->port());
    // Message A is passed over for good, as the later next() gives C.
    EXPECT_EQ(listener.next("B"), Json(2));
    listener.send("C", Json::object());
    EXPECT_EQ(listener.next(), *parse_json(R"({"type":"C","data":{}})"));
}

}
}
