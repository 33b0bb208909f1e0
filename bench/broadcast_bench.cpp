#include <benchmark/benchmark.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <fstream>
#include <numeric>
#include <thread>
#include "base/core/file_streams.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/ws_server.hpp"
#include "services/settings/settings.hpp"

// What the local WebSocket server costs those who broadcast: the coach's tick and the reader of the League client's
// events call it on their own path.
namespace tarnivel::bridge {
namespace {

constexpr int client_count = 200;

// Local clients that take what comes as fast as they can and only count it; one more never reads.
class Clients {
public:
    explicit Clients(std::uint16_t port) {
        for (int i = 0; i <= client_count; ++i) sockets_.push_back(connect(port));
        reader_ = std::jthread([this](const std::stop_token& stop) { read(stop); });
    }
    void wait_for(std::uint64_t bytes) const {
        while (received_ < bytes) std::this_thread::yield();
    }
    std::uint64_t received() const { return received_; }

private:
    static OpenFile connect(std::uint16_t port) {
        OpenFile socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
        const sockaddr_in address{
            .sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
        constexpr std::string_view upgrade =
            "GET / HTTP/1.1\r\nHost: localhost\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
            "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n";
        if (::connect(socket.descriptor(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
            ::send(socket.descriptor(), upgrade.data(), upgrade.size(), 0) < 0)
            panic("no connection to the server");
        return socket;
    }

    void read(const std::stop_token& stop) {
        std::vector<pollfd> waiting;
        for (int i = 0; i < client_count; ++i)
            waiting.push_back({.fd = sockets_[static_cast<std::size_t>(i)].descriptor(), .events = POLLIN});
        std::vector<char> buffer(1 << 20);
        while (!stop.stop_requested()) {
            ::poll(waiting.data(), waiting.size(), 10);
            for (const pollfd& each : waiting)
                if (each.revents & POLLIN)
                    if (const ssize_t count = ::recv(each.fd, buffer.data(), buffer.size(), 0); count > 0)
                        received_ += static_cast<std::uint64_t>(count);
        }
    }

    std::vector<OpenFile> sockets_;
    std::atomic<std::uint64_t> received_ = 0;
    std::jthread reader_;
};

struct Server {
    BridgeState state;
    settings::Settings settings{"/nowhere/settings.json", settings::SettingsDocument()};
    Application application{{}};
    TaskPool tasks;
    InboundMessages inbound{{application, state, settings, tasks}};
    std::unique_ptr<WsServer> server = WsServer::start(state, inbound, "key", 0).value();
    Clients clients{server->port()};

    Server() {
        while (state.inner.lock()->ws_clients.size() <= client_count) std::this_thread::yield();
        std::this_thread::sleep_for(200ms);  // the greetings are on their way
    }
};

// 50 KB as a record of many members.
WsMessage message() {
    Json data;
    for (int i = 0; i < 1000; ++i)
        data.set(fmt::format("member{:04}", i), Json::object({{"value", i}, {"text", "twenty characters.."}}));
    return {"LIVE_GUIDANCE_UPDATE", std::move(data)};
}

double seconds_of(const std::function<void()>& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void broadcast_to_200_clients(benchmark::State& run) {
    Server server;
    const WsMessage told = message();
    const std::uint64_t bytes = (told.text().size() + 4) * client_count;
    double delivery = 0;
    for (auto _ : run) {
        const std::uint64_t before = server.clients.received();
        const auto start = std::chrono::steady_clock::now();
        run.SetIterationTime(seconds_of([&] { broadcast(server.state, told); }));
        server.clients.wait_for(before + bytes);
        delivery += std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    }
    run.counters["message_bytes"] = static_cast<double>(told.text().size());
    run.counters["delivered_ms"] = 1000 * delivery / static_cast<double>(run.iterations());
}
BENCHMARK(broadcast_to_200_clients)->UseManualTime()->Unit(benchmark::kMicrosecond);

double peak_memory_mb() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:")) return std::stod(line.substr(6)) / 1024;
    return 0;
}

// Without a pause, so that everybody falls behind and one client for ever.
void thousand_broadcasts_at_once(benchmark::State& run) {
    const WsMessage told = message();
    for (auto _ : run) {
        Server server;
        const std::uint64_t wanted = server.clients.received() + 1000 * (told.text().size() + 4) * client_count;
        std::vector<double> calls;
        const double all = seconds_of([&] {
            for (int i = 0; i < 1000; ++i) calls.push_back(seconds_of([&] { broadcast(server.state, told); }));
            server.clients.wait_for(wanted);
        });
        run.SetIterationTime(all);
        run.counters["call_mean_us"] = 1e3 * std::accumulate(calls.begin(), calls.end(), 0.0);
        std::ranges::sort(calls);
        run.counters["call_median_us"] = 1e6 * calls[500];
        run.counters["call_99th_us"] = 1e6 * calls[990];
        run.counters["peak_memory_mb"] = peak_memory_mb();
        run.counters["clients_left"] = static_cast<double>(server.state.inner.lock()->ws_clients.size());
    }
}
BENCHMARK(thousand_broadcasts_at_once)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

}
}
