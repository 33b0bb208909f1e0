#pragma once
#include <functional>
#include "base/core/async.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/companion/presence_gate.hpp"
#include "services/companion/presence_state.hpp"
#include "services/companion/presence_worker_state.hpp"

namespace tarnivel::companion {

// What makes the worker look before its time. Both tell of what has happened since they were asked last.
class PresenceSignals {
public:
    virtual ~PresenceSignals() = default;
    virtual std::vector<ProcessEntry> started(const GameCatalog& catalog) = 0;
    virtual bool have_windows_changed() = 0;  // another one is in front, or it fills the screen now
};

// What the worker does from time to time
struct PresenceSteps {
    std::function<PresenceGate()> gate;
    std::function<std::unique_ptr<PresenceSignals>()> listen;              // once for each run
    std::function<PresenceState(std::string_view reason)> refresh;         // looks at processes, windows and session
    std::function<PresenceState(std::string_view reason)> scan_processes;  // looks at the processes alone
    std::function<void(std::string_view reason)> refresh_window_catalog;
    std::function<void(std::string_view reason)> apply_layers;  // after each look
    std::function<void(const PresenceWorkerState&)> publish;
};

// Keeps what the companion knows of the player's games fresh: looks from time to time, and at once when one of their
// processes starts or ends or another window comes to the front.
class PresenceWorker {
public:
    PresenceWorker(PresenceSteps steps, TaskPool& tasks) : steps_(std::move(steps)), tasks_(tasks) {}

    // An interval of 0 is the usual one.
    struct Started {
        bool already_running;  // it goes on with the new settings
        PresenceWorkerState state;
    };
    Started start(PresenceWorkerState::Settings settings, std::string_view reason);
    PresenceWorkerState stop(std::string_view reason);
    PresenceWorkerState state() const { return control_.lock()->state; }

private:
    class Run;
    struct Control {
        PresenceWorkerState state;
        std::uint64_t generation = 0;  // of the last start or stop
        Task task;
    };

    PresenceSteps steps_;
    TaskPool& tasks_;
    Guarded<Control> control_;
};

}
