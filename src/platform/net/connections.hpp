#pragma once
#include <atomic>
#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace tarnivel {

// All connections of one server, which share what they may take of this program. When there are too many, the one that
// has been silent the longest goes; when too much of their messages is unfinished, the one that holds the most of it.
class Connections {
public:
    Connections(std::size_t most, std::size_t most_unfinished) : most_(most), most_unfinished_(most_unfinished) {}

    enum class Stage { asking, talking };  // with requests, or as a WebSocket; the former go first

    // One connection's share, until it ends; used by that connection alone.
    class Place {
    public:
        ~Place() { all_.leave(*this); }
        void heard() { last_heard_ = Clock::now(); }
        void holds_unfinished(std::size_t bytes) {
            if (bytes != unfinished_) all_.count_unfinished(*this, bytes);
        }

    private:
        friend Connections;
        using Clock = std::chrono::steady_clock;
        Place(Connections& all, Stage stage, std::function<void()> end)
            : all_(all), stage_(stage), end_(std::move(end)) {}

        Connections& all_;
        const Stage stage_;
        std::function<void()> end_;
        std::atomic<Clock::time_point> last_heard_ = Clock::now();
        std::size_t unfinished_ = 0;  // changed by the connection itself, under the lock
    };

    // The function ends the connection, from any thread and without waiting.
    std::unique_ptr<Place> enter(Stage stage, std::function<void()> end);

private:
    void leave(const Place& place);
    void count_unfinished(Place& place, std::size_t bytes);
    bool forget(const Place& place);

    const std::size_t most_, most_unfinished_;
    std::mutex mutex_;
    std::vector<Place*> places_;
    std::size_t unfinished_ = 0;
};

}
