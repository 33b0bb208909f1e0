/*
 * Measures how a text of 50,000 bytes reaches many WebSocket clients: how long the sending holds
 * the caller, how long it takes until everyone has read it, and how the single calls fare under a
 * thousand texts in a row. An Audience holds the server and its clients in one process; broadcast
 * sends through the server's handles, and receive reads from the raw sockets at the other end.
 * What one round sends is read before the next begins, except by the client that stays silent on
 * purpose.
 */
#include <benchmark/benchmark.h>
#include <algorithm>
#include <thread>
#include "base/core/async.hpp"
#include "platform/net/loopback_server.hpp"
#include "support/net/raw_socket.hpp"

// One text for many clients of the local WebSocket server: what the caller pays, and when everybody has it.
namespace tarnivel {
namespace {

constexpr std::size_t text_size = 50'000;
// A server's frame has no mask, and a length from 126 to 65,535 takes two bytes after the first
// two. That makes 4 bytes of header and 50,004 in all.
constexpr std::size_t frame_size = text_size + 4;

class Audience {
public:
    explicit Audience(int count) {
        LoopbackServerOptions options{
            .web_socket = WebSocketRules{.opened = [this](const WebSocketHandle& client, const ServerRequest&) {
                // The constructor takes each handle out of this queue before it opens the next
                // socket, so sockets_ and clients_ keep the same order.
                handles_.offer(client);
                return std::vector<std::string>();
            }}};
        server_ = LoopbackServer::start(std::move(options)).value();
        for (int i = 0; i < count; ++i) {
            sockets_.emplace_back(server_->port()).ask_for_web_socket();
            clients_.push_back(handles_.pop(Scope()).value());
        }
    }

    // How long the caller is kept.
    Duration broadcast() {
        // All clients share this one text, and it is made before the time is taken.
        const auto text = std::make_shared<const std::string>(text_size, 'x');
        const auto before = std::chrono::steady_clock::now();
        for (const auto& client : clients_) client->send(text);
        return std::chrono::steady_clock::now() - before;
    }

    // Reads so many texts with every client but the first ones, which never read.
    void receive(int texts, std::size_t silent = 0) {
        constexpr std::size_t readers = 4;
        // The threads are joined when this vector goes, so receive returns only after every reader
        // is done. They share the sockets in steps of four: with one silent client they begin at
        // 1, 2, 3 and 4, and socket 0 is left alone.
        std::vector<std::jthread> threads;
        for (std::size_t reader = 0; reader < readers; ++reader)
            threads.emplace_back([this, texts, first = silent + reader] {
                for (int i = 0; i < texts; ++i)
                    for (std::size_t socket = first; socket < sockets_.size(); socket += readers)
                        sockets_[socket].receive(frame_size);
            });
    }

private:
    // Declared before the server and so destroyed after it, because the server's callback puts
    // handles in here.
    Queue<WebSocketHandle> handles_;
    std::unique_ptr<LoopbackServer> server_;
    std::vector<test::RawSocket> sockets_;
    std::vector<WebSocketHandle> clients_;
};

double seconds(Duration duration) { return std::chrono::duration<double>(duration).count(); }

// On a busy machine the mean says more about the others' work than about ours.
void show_calls(benchmark::State& state, std::vector<double> calls) {
    // Sorting makes the places below meaningful: of 1,000 calls, the median is at index 500 and
    // the 99th percentile at 990, with nine slower ones behind it. The list must not be empty.
    std::ranges::sort(calls);
    state.counters["median_call"] = calls[calls.size() / 2];
    state.counters["p99_call"] = calls[calls.size() * 99 / 100];
    state.counters["longest_call"] = calls.back();
}

void web_socket_hand_to_100(benchmark::State& state) {
    Audience audience(100);
    std::vector<double> calls;
    for (auto _ : state) {
        calls.push_back(seconds(audience.broadcast()));
        // Only the sending counts. The reading below empties the sockets for the next round and
        // stays out of the time.
        state.SetIterationTime(calls.back());
        audience.receive(1);
    }
    show_calls(state, std::move(calls));
}

void web_socket_reach_100(benchmark::State& state) {
    Audience audience(100);
    for (auto _ : state) {
        audience.broadcast();
        audience.receive(1);
    }
}

// 1,000 texts without a pause for 200 clients, one of which never reads.
void web_socket_load_200(benchmark::State& state) {
    constexpr int texts = 1000;
    Audience audience(200);
    for (auto _ : state) {
        std::vector<double> calls;
        // The readers start before the first text and run beside the sending, leaving out client
        // 0. They are joined within the round, so its time lasts until the others have read
        // everything.
        std::jthread reading([&] { audience.receive(texts, 1); });
        for (int i = 0; i < texts; ++i) calls.push_back(seconds(audience.broadcast()));
        reading.join();
        show_calls(state, std::move(calls));
    }
}

BENCHMARK(web_socket_hand_to_100)->UseManualTime()->Unit(benchmark::kMicrosecond);
// Real time, because the reading is done by other threads, whose work the processor time of this
// one would leave out.
BENCHMARK(web_socket_reach_100)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(web_socket_load_200)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

}
}
