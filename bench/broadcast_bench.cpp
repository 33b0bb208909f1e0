/*
 * Times how long a call of broadcast() holds its caller while 200 WebSocket clients are connected
 * to one local server. A Server is set up first, with its clients past the handshake; then the
 * same message of about 50 KB is broadcast again and again, and four threads read the frames that
 * arrive. The readers count bytes instead of parsing frames, so what they expect must agree
 * exactly with what the server sends.
 */
#include <benchmark/benchmark.h>
#include <algorithm>
#include <fstream>
#include <thread>
#include "platform/web_view/application.hpp"
#include "services/bridge/ws_server.hpp"
#include "services/settings/settings.hpp"
#include "support/net/raw_socket.hpp"

// What telling all local clients costs the program's own threads: the coach's tick and the reader of the League
// client's events broadcast on their own path, with a record that has to be written as JSON first.
namespace tarnivel::bridge {
namespace {

constexpr std::size_t client_count = 200;

// Each member takes some 55 bytes of JSON, so 920 make about 50 KB.
WsMessage guidance() {
    Json data;
    for (int i = 0; i < 920; ++i)
        data.set(fmt::format("member{:04}", i), Json::object({{"value", i}, {"text", "twenty characters..."}}));
    return {"LIVE_GUIDANCE_UPDATE", std::move(data)};
}

struct Server {
    BridgeState state;
    settings::Settings settings{"/nowhere/settings.json", settings::SettingsDocument()};
    Application application{{}};
    TaskPool tasks;
    InboundMessages inbound{{application, state, settings, tasks}};
    std::unique_ptr<WsServer> server = WsServer::start(state, inbound, {"own", "visitors"}, 0).value();
    std::vector<test::RawSocket> clients;

    Server() {
        for (std::size_t i = 0; i < client_count; ++i) {
            clients.emplace_back(server->port()).ask_for_web_socket();
            // What the server sends on connecting is read here, or its bytes would be counted as
            // part of the first broadcast.
            clients.back().receive_up_to(R"("lcuTransportGeneration":0}})");
        }
    }

    // So many frames by every client but the first ones, which never read.
    void receive(int frames, std::size_t frame_size, std::size_t silent = 0) {
        constexpr std::size_t readers = 4;
        std::vector<std::jthread> threads;
        // With silent = 1 the first thread reads clients 1, 5, 9 and so on, the fourth 4, 8, 12.
        // No socket is shared by two threads, and the jthreads join before receive() returns.
        for (std::size_t reader = 0; reader < readers; ++reader)
            threads.emplace_back([=, this] {
                for (int i = 0; i < frames; ++i)
                    for (std::size_t client = silent + reader; client < clients.size(); client += readers)
                        clients[client].receive(frame_size);
            });
    }
};

// An unmasked WebSocket frame has a header of 4 bytes for a payload of 126 to 65535 bytes; beyond
// that it has 10, and this sum would no longer hold.
std::size_t frame_size(const WsMessage& message) { return message.text().size() + 4; }

double timed_broadcast(Server& server, const WsMessage& message) {
    const auto before = std::chrono::steady_clock::now();
    broadcast(server.state, message);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - before).count();
}

void show_calls(benchmark::State& run, std::vector<double> calls) {
    std::ranges::sort(calls);
    run.counters["median_call"] = calls[calls.size() / 2];
    run.counters["p99_call"] = calls[calls.size() * 99 / 100];
    run.counters["longest_call"] = calls.back();
}

void broadcast_50_kb_to_200_clients(benchmark::State& run) {
    Server server;
    const WsMessage message = guidance();
    std::vector<double> calls;
    for (auto _ : run) {
        calls.push_back(timed_broadcast(server, message));
        run.SetIterationTime(calls.back());
        // Reading comes after the time is taken, so it isn't counted, and the next call finds the
        // clients caught up.
        server.receive(1, frame_size(message));
    }
    run.counters["bytes"] = static_cast<double>(message.text().size());
    show_calls(run, std::move(calls));
}

// The kernel gives kB, so 204800 becomes 200. It is the peak since the process started, benchmarks
// run earlier included; 0 means that it couldn't be read.
double peak_memory_in_mb() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:")) return std::stod(line.substr(6)) / 1024;
    return 0;
}

// Without a pause, while one client never reads.
void broadcast_50_kb_a_thousand_times(benchmark::State& run) {
    constexpr int times = 1000;
    Server server;
    const WsMessage message = guidance();
    for (auto _ : run) {
        std::jthread reading([&] { server.receive(times, frame_size(message), 1); });
        std::vector<double> calls;
        for (int i = 0; i < times; ++i) calls.push_back(timed_broadcast(server, message));
        reading.join();
        show_calls(run, std::move(calls));
    }
    run.counters["peak_memory_mb"] = peak_memory_in_mb();
}

BENCHMARK(broadcast_50_kb_to_200_clients)->UseManualTime()->Unit(benchmark::kMicrosecond);
BENCHMARK(broadcast_50_kb_a_thousand_times)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

}
}
