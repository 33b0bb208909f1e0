#include "platform/net/loopback_server.hpp"
#include <gmock/gmock.h>
#include <spawn.h>
#include <sys/wait.h>
#include <atomic>
#include <csignal>
#include <filesystem>
#include <list>
#include <thread>
#include "platform/net/web_socket.hpp"
#include "support/net/raw_socket.hpp"
#include "support/ordinary_user.hpp"
#include "support/patience.hpp"

namespace tarnivel {
namespace {

std::unique_ptr<LoopbackServer> echo_server(LoopbackServerOptions options = {}) {
    options.web_socket = WebSocketRules{.text = [](const WebSocketHandle& client, std::string text) {
        client->send(std::make_shared<const std::string>(std::move(text)));
    }};
    return LoopbackServer::start(std::move(options)).value();
}

using Client = std::unique_ptr<WebSocketClient>;
Client connect(const LoopbackServer& server) {
    return WebSocketClient::connect(Scope(), {.url = fmt::format("ws://127.0.0.1:{}/", server.port())}).value();
}
std::string answer(const Client& client, std::string text) {
    if (!client->write(Scope(), std::move(text))) return "gone";
    return client->read(Scope().within(test::patience)).value_or("nothing");
}

TEST(LoopbackServer, ServesOnlyTheUserWhoRunsIt) {
    const auto server = echo_server();
    const std::string script = fmt::format(
        "exec 3<>/dev/tcp/127.0.0.1/{}; printf 'GET / HTTP/1.1\\r\\nHost: localhost\\r\\n\\r\\n' >&3; head -c 12 <&3",
        server->port());
    const Program visitor{.path = "bash", .arguments = {"-c", script}};
    const auto answer_to = [](const Program& program) {
        return run_program(Scope().within(test::patience), program).value().output;
    };
    EXPECT_EQ(answer_to(visitor), "HTTP/1.1 404");
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    EXPECT_EQ(answer_to(test::as_another_user(visitor)), "");
}

// Web processes, which a library starts, inherit all that isn't kept from them, and can outlive the program that ended.
TEST(LoopbackServer, LeavesNothingToChildProcesses) {
    auto server = echo_server();
    const std::uint16_t port = server->port();
    const Client client = connect(*server);
    EXPECT_EQ(answer(client, "here"), "here");
    std::string name = "sleep", seconds = "60";
    char* const arguments[] = {name.data(), seconds.data(), nullptr};
    pid_t child = 0;
    ASSERT_EQ(::posix_spawnp(&child, "sleep", nullptr, nullptr, arguments, environ), 0);
    server.reset();
    EXPECT_THAT(client->read(Scope().within(test::patience)).error().text(), testing::EndsWith("broken"));
    EXPECT_TRUE(LoopbackServer::start({.port = port})) << "the next start finds its port taken";
    ::kill(child, SIGKILL);
    ::waitpid(child, nullptr, 0);
}

// Each of them is looked up: whose is it?
TEST(LoopbackServer, KnowsItsUserHoweverManyConnectAtOnce) {
    const auto server = echo_server();
    std::atomic<int> served = 0;
    {
        std::vector<std::jthread> crowd;
        for (int n = 0; n < 16; ++n)
            crowd.emplace_back([&] {
                for (int time = 0; time < 50; ++time) served += answer(connect(*server), "here") == "here";
            });
    }
    EXPECT_EQ(served, 16 * 50);
}

std::size_t open_files() {
    const std::filesystem::directory_iterator files("/proc/self/fd");
    return static_cast<std::size_t>(std::distance(begin(files), end(files)));
}

TEST(LoopbackServer, MakesRoomAmongIdleConnections) {
    constexpr std::size_t most = 20, idle_clients = 100;
    const auto server = echo_server({.most_connections = most});
    const Client early = connect(*server);
    EXPECT_EQ(answer(early, "early"), "early");
    const std::size_t before = open_files();
    std::list<test::RawSocket> idle;
    for (std::size_t i = 0; i < idle_clients; ++i) idle.emplace_back(server->port());
    EXPECT_EQ(answer(connect(*server), "late"), "late");
    EXPECT_EQ(answer(early, "early"), "early") << "it has asked for something, and they never did";
    EXPECT_TRUE(test::eventually([&] { return open_files() <= before + idle_clients + most; }));
}

TEST(LoopbackServer, HoldsOnlySoMuchOfWhatIsNeverFinished) {
    const auto server = echo_server({.most_unfinished = 8 << 20});
    const Client other = connect(*server);
    const std::string begun = std::string("\x81\xff\0\0\0\0\x01\0\0\0\0\0\0\0", 14) + std::string(3 << 20, 'x');
    std::list<test::RawSocket> senders;
    int refused = 0;
    for (int i = 0; i < 10; ++i) {
        test::RawSocket& sender = senders.emplace_back(server->port());
        sender.ask_for_web_socket();
        try {
            sender.send(begun);
        } catch (const std::runtime_error&) {
            ++refused;
        }
        EXPECT_EQ(answer(other, "small"), "small");
    }
    for (int i = 0; i < 7 - refused; ++i, senders.pop_front()) EXPECT_TRUE(senders.front().ended()) << i;
    // One that is finished is whole.
    const std::string large(7 << 20, 'y');
    EXPECT_TRUE(answer(other, large) == large);
}

}
}
