#include <gmock/gmock.h>
#include "platform/net/http.hpp"
#include "platform/net/web_socket.hpp"
#include "services/lcu/discovery.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/patience.hpp"

namespace tarnivel::lcu {
namespace {

using test::ScriptedLeagueClient;

const HttpHeaders authorization{{"Authorization", "Basic cmlvdDpzZWNyZXQx"}};

TEST(ScriptedClient, IsFoundLikeTheRealOneAndDoesWhatItIsTold) {
    ScriptedLeagueClient client;
    const auto found = discover_lcu_clients({});
    ASSERT_EQ(found.candidateCount, 1u);
    EXPECT_EQ(found.selected->port, client.port());
    EXPECT_EQ(found.selected->pid, client.pid());
    EXPECT_EQ(found.selected->password, "secret1");

    const auto http = make_http_client();
    auto get = [&](std::string path, HttpHeaders headers) {
        return http->send(Scope(), {.url = fmt::format("https://127.0.0.1:{}{}", client.port(), path),
                                    .headers = std::move(headers),
                                    .certificates = {CertificateRule::Kind::unchecked}});
    };
    EXPECT_EQ(get("/lol-gameflow/v1/gameflow-phase", {})->status, 401);
    EXPECT_EQ(get("/lol-gameflow/v1/gameflow-phase", authorization)->body, "\"None\"");
    client.update("/lol-gameflow/v1/gameflow-phase", "Lobby");
    EXPECT_EQ(get("/lol-gameflow/v1/gameflow-phase?x", authorization)->body, "\"Lobby\"");
    client.hold("/slow");
    std::jthread answers([&] {
        EXPECT_TRUE(client.wait_for("GET /slow"));
        client.answer("/slow", 7);
    });
    EXPECT_EQ(get("/slow", authorization)->body, "7");
    EXPECT_EQ(get("/elsewhere", authorization)->status, 404);
    EXPECT_EQ(client.times_seen("GET /elsewhere"), 1);

    auto connect = [&] {
        return WebSocketClient::connect(Scope(), {.url = fmt::format("wss://127.0.0.1:{}", client.port()),
                                                  .headers = authorization,
                                                  .certificates = {CertificateRule::Kind::unchecked}});
    };
    client.refuse_connections(503);
    EXPECT_EQ(connect().error().text(), "status 503");
    client.refuse_connections(0);
    auto socket = connect().value();
    ASSERT_TRUE(socket->write(Scope(), "hello"));
    ASSERT_TRUE(client.wait_for("frame hello"));
    client.remove("/x");
    EXPECT_EQ(socket->read(Scope()), R"([8,"OnJsonApiEvent",{"data":null,"eventType":"Delete","uri":"/x"}])");
    client.send_half_a_frame();
    EXPECT_EQ(socket->read(Scope().within(50ms)).error().text(), timed_out);
    client.cut_connections();
    EXPECT_FALSE(socket->read(Scope().within(test::patience)));
    ASSERT_TRUE(client.wait_for("disconnected"));
    EXPECT_TRUE(connect());
}

}
}
