/*
 * Keeps a timeline of what happened to the game's window and process, and watches that process for
 * its end. GameProcessWatch::run is a loop that sleeps until it is woken or a new attempt is due;
 * on each round it notes an exit, then a change of the window, then opens the process if it isn't
 * watched yet. All of these steps report through record_game_window_process_event to one timeline,
 * which also hands each event to the recording diagnostics. The exit flag is shared with other
 * code and holds until the next process is watched.
 */
#include "services/bridge/tracker_bridge/diagnostics.hpp"
#include <atomic>
#include "base/core/text.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/diagnostics/recording_events.hpp"

namespace tarnivel::bridge {

namespace {

constexpr std::size_t capacity = 128;
// Keeps a process that can't be opened from being tried again at every window event.
constexpr auto between_attempts = 5s;
constexpr std::string_view process_exit = "process_exit_observed";

GameWindowTimeline& own_timeline() {
    static GameWindowTimeline timeline;
    return timeline;
}

// Atomic because it is read through game_process_exit_observed without a lock, while the watch
// writes it.
std::atomic<bool> crash_confirmed = false;

}

// Empty for no window and for one of any other process, so callers can treat the client's window
// as no game window.
std::optional<GameWindowSummary> GameWindowSummary::of(const std::optional<WindowInfo>& window) {
    if (!window) return {};
    const std::string& name = window->process_name;
    if (!ascii_equal(name, "League of Legends.exe") && !ascii_equal(name, "League of Legends")) return {};
    return GameWindowSummary{window->handle,        window->process_id,   window->bounds.width,
                             window->bounds.height, window->is_minimized, window->is_foreground};
}

Json GameWindowSummary::to_json() const {
    return Json::object({{"windowHandle", window_handle},
                         {"processId", process_id},
                         {"width", width},
                         {"height", height},
                         {"minimized", minimized},
                         {"foreground", foreground}});
}

Json summary_json(const std::optional<GameWindowSummary>& summary) { return summary ? summary->to_json() : Json(); }

void GameWindowTimeline::record(Json event, Clock& clock) {
    // The time is that of the call, set before the lock is taken.
    event.set("observedAtUnixMs", clock.unix_ms_u64());
    const bool is_exit = event["kind"].as_text() == process_exit;
    {
        auto state = state_.lock();
        // Kept apart from the recent events, so that the last exit is still known after it has
        // been pushed out of them.
        if (is_exit) state->last_process_exit = event;
        // The oldest event makes room: the 129th drops the first, leaves 128 and brings the count
        // of evicted ones to 1.
        if (state->recent.size() == capacity) {
            state->recent.pop_front();
            ++state->evicted_events;
        }
        state->recent.push_back(event);
    }
    using diagnostics::DiagnosticClass;
    // Queued after the lock is released, so the diagnostics never run while the timeline is held.
    diagnostics::enqueue_recording_diagnostic(is_exit ? DiagnosticClass::process_exit : DiagnosticClass::observation,
                                              event);
}

Json GameWindowTimeline::to_json() const {
    // Works on a copy, so the lock isn't held while the JSON is built.
    const State state = state_.copy();
    return Json::object({{"schemaVersion", "game_window_process_timeline_v1"},
                         {"capacity", capacity},
                         {"recent", Json::Items(state.recent.begin(), state.recent.end())},
                         {"evictedEvents", state.evicted_events},
                         {"lastProcessExit", state.last_process_exit},
                         {"scope", "observed_game_window_process_only"},
                         {"pollIntervalMs", 500},
                         {"queuedLogging", diagnostics::recording_events().recording_diagnostic_queue_snapshot()}});
}

void record_game_window_process_event(Json event, Clock& clock) { own_timeline().record(std::move(event), clock); }
Json game_window_process_timeline() { return own_timeline().to_json(); }
bool game_process_exit_observed() { return crash_confirmed; }

void GameProcessWatch::run(const Scope& scope) {
    for (;;) {
        // Comes first, so that the window's event below already tells of the exit and should_watch
        // sees it. The exited mark keeps one end from being noted twice.
        if (watched_ && !watched_->exited && !watched_->process.running()) note_exit();
        const auto current = GameWindowSummary::of(tracked_window(state_));
        note_window(current);

        TimePoint again = Scope::never;
        if (current && should_watch(*current)) {
            // The loop also wakes for window events, so the time is checked here. After an attempt
            // at 10 s, an event at 12 s tries nothing and the next attempt comes at 15 s. The
            // pause follows a successful attempt too, so a different process that shows up within
            // it waits.
            if (scope.clock().now() >= next_attempt_) {
                next_attempt_ = scope.clock().now() + between_attempts;
                watch(*current);
            }
            // Asked again because watch may have succeeded. Then no time is set and only a signal
            // wakes the loop; after a failure it wakes for the next attempt.
            if (should_watch(*current)) again = next_attempt_;
        }
        // A wait that merely ran out of time goes on with the next round; the task ends only when
        // its scope is stopping.
        if (!changed_.wait(scope.until(again)) && scope.stopping()) return;
    }
}

void GameProcessWatch::note_exit() {
    // The ended process stays in watched_, since should_watch still compares its id and window.
    watched_->exited = true;
    crash_confirmed = true;
    // Nobody but a process's parent learns how it ended.
    record_game_window_process_event(Json::object({{"kind", process_exit},
                                                   {"processId", watched_->process.pid()},
                                                   {"phase", game_phase_label(current_gameflow_phase(state_))},
                                                   {"exitCode", nullptr},
                                                   {"crashConfirmed", true}}),
                                     state_.clock());
}

void GameProcessWatch::note_window(const std::optional<GameWindowSummary>& current) {
    // The loop wakes for many reasons; only a summary that differs from the last one makes an
    // event.
    if (current == previous_) return;
    record_game_window_process_event(
        Json::object({{"kind", "window_state_observed"},
                      {"phase", game_phase_label(current_gameflow_phase(state_))},
                      {"previous", summary_json(previous_)},
                      {"current", summary_json(current)},
                      {"watchedProcessId", watched_ ? Json(watched_->process.pid()) : Json()},
                      {"processExitObserved", watched_ ? Json(watched_->exited) : Json()}}),
        state_.clock());
    previous_ = current;
}

// A new window of a process that has ended must belong to another one that got its id.
bool GameProcessWatch::should_watch(const GameWindowSummary& current) const {
    if (!watched_ || watched_->process.pid() != current.process_id) return true;
    // While the ended process still shows its old window, it isn't opened again. Say process 42
    // ended with window A: seeing A again gives false, window B with id 42 gives true.
    return watched_->exited && watched_->window_handle != current.window_handle;
}

void GameProcessWatch::watch(const GameWindowSummary& current) {
    auto process = ProcessHandle::open(current.process_id);
    // The former watch and the exit flag stay as they were, and run tries again after the pause.
    if (!process) {
        record_game_window_process_event(Json::object({{"kind", "process_watch_unavailable"},
                                                       {"phase", game_phase_label(current_gameflow_phase(state_))},
                                                       {"processId", current.process_id},
                                                       {"errorCode", process.error().text()}}),
                                         state_.clock());
        return;
    }
    // Recorded before watched_ is replaced, as the event names the process watched until now.
    record_game_window_process_event(
        Json::object({{"kind", "process_watch_started"},
                      {"phase", game_phase_label(current_gameflow_phase(state_))},
                      {"processId", current.process_id},
                      {"replacedProcessId", watched_ ? Json(watched_->process.pid()) : Json()}}),
        state_.clock());
    watched_.reset();
    watched_.emplace(Watched{.process = *std::move(process), .window_handle = current.window_handle});
    // Asked for only once the handle is in its final place in watched_. The callback does no more
    // than wake run, which then checks for itself whether the process still runs.
    watched_->notice = watched_->process.notify([this] { changed_.raise(); });
    // From here on the flag speaks of the new process.
    crash_confirmed = false;
}

}
