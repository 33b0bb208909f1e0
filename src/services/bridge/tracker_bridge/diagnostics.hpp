#pragma once
#include <deque>
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "platform/system/process_snapshot.hpp"
#include "platform/tracker/window_info.hpp"
#include "services/bridge/bridge_state.hpp"

// What became of the game's window and process, for support: a match without data often began with a crash.
namespace tarnivel::bridge {

// As much of a game's window as matters here. None for any other window.
struct GameWindowSummary {
    std::string window_handle;
    std::uint32_t process_id = 0;
    int width = 0, height = 0;
    bool minimized = false;
    bool foreground = false;
    bool operator==(const GameWindowSummary&) const = default;

    static std::optional<GameWindowSummary> of(const std::optional<WindowInfo>& window);
    Json to_json() const;
};
Json summary_json(const std::optional<GameWindowSummary>& summary);

// The last 128 events and the last end of a game.
class GameWindowTimeline {
public:
    void record(Json event, Clock& clock);
    Json to_json() const;

private:
    struct State {
        std::deque<Json> recent;
        std::uint64_t evicted_events = 0;
        Json last_process_exit;
    };
    Guarded<State> state_;
};

// This process's own one.
void record_game_window_process_event(Json event, Clock& clock);
Json game_window_process_timeline();

// Holds on to the process of the game's window and notices its end.
class GameProcessWatch {
public:
    explicit GameProcessWatch(BridgeState& state) : state_(state) {}

    void window_changed() { changed_.raise(); }
    void run(const Scope& scope);

private:
    void note_exit();
    void note_window(const std::optional<GameWindowSummary>& current);
    bool should_watch(const GameWindowSummary& current) const;
    void watch(const GameWindowSummary& current);

    BridgeState& state_;
    Signal changed_;

    struct Watched {
        ProcessHandle process;
        std::string window_handle;
        bool exited = false;
        std::optional<ProcessHandle::ExitNotice> notice;  // last: its call uses what stands above
    };
    std::optional<Watched> watched_;
    std::optional<GameWindowSummary> previous_;
    TimePoint next_attempt_ = TimePoint::min();
};

}
