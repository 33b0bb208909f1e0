#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "base/core/log_throttle.hpp"
#include "base/game/game_phase.hpp"
#include "base/game/live_match.hpp"
#include "coach/runtime/stage_tracker.hpp"

namespace tarnivel::coach {

// Thrown at a stage mark by a tick that has run out of time or was given up. Nothing but the loop catches it: it isn't
// a std::exception, so that a stage's own handlers let it pass.
struct TickAborted {};

// What one tick works under. Every wait takes its scope; every stage is marked.
class TickScope {
public:
    TickScope(Scope scope, CoachTickStageTracker& tracker, std::shared_ptr<const std::atomic<bool>> current)
        : scope_(std::move(scope)), tracker_(&tracker), current_(std::move(current)) {}

    const Scope& scope() const { return scope_; }
    // False once the watchdog has started another loop: what this one would still say or note is dropped.
    bool is_current() const { return *current_; }
    void mark_stage(std::string_view stage, const LiveMatch& match = {}) const;

private:
    Scope scope_;
    CoachTickStageTracker* tracker_;
    std::shared_ptr<const std::atomic<bool>> current_;
};

// Ticks once a second for as long as the program runs, whatever a tick does. Between ticks it takes in new sightings. A
// watchdog reports stages that hang and replaces a loop that is wedged. Lives until all tasks have ended.
class TickLoop {
public:
    struct Work {
        std::function<Result<>(const TickScope&)> tick;
        std::function<void(const Scope&)> sighting_pass;
        std::function<GamePhase()> phase;  // the gameflow phase that counts
    };
    TickLoop(TaskPool& tasks, Work work) : tasks_(tasks), clock_(tasks.clock()), work_(std::move(work)) {}

    void start();
    void wake_for_sighting() { sighting_.raise(); }

private:
    using Current = std::shared_ptr<std::atomic<bool>>;
    struct LogMemory {
        std::string key;
        std::uint64_t last_ms = 0;  // 0: never
        std::uint64_t suppressed = 0;
    };

    void spawn();
    void run(const Scope& scope, const Current& current);
    void take_sightings(const Scope& scope) const;
    void run_tick(const Scope& scope, const Current& current);
    void watch(const Scope& scope);
    void check();
    // How many equal lines were held back since the last one; nothing when this one is held back too.
    std::optional<std::uint64_t> admit(Guarded<LogMemory>& memory, const std::string& key) const;

    TaskPool& tasks_;
    Clock& clock_;
    Work work_;
    CoachTickStageTracker tracker_;
    Signal sighting_;
    struct Running {
        Task task;
        Current current;
    };
    Guarded<Running> running_;
    Guarded<LogMemory> failures_, panics_;
    MinuteLogGate time_outs_;
};

}
