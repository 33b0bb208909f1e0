#pragma once
#include "services/companion/screen_store.hpp"

namespace tarnivel::companion {

// What pages see of the worker. Times are Unix milliseconds.
struct SecondWindowWorkerState {
    using Time = std::optional<std::uint64_t>;

    bool running = false;
    Time started_at_ms, stopped_at_ms, last_tick_at_ms, next_capture_at_ms;
    std::uint64_t ticks = 0;
    std::string_view capture_status = "idle";
    std::string last_reason, last_error;

    Json to_json() const;
    Json transport_patch() const;  // the part of it that stands in the session's transport context
};

// Takes the second window's pictures when they are due, until that window or its user has gone. One managed object.
class SecondWindowWorker {
public:
    // The camera outlives it.
    SecondWindowWorker(RuntimeStore& store, const ScreenCamera& camera, TaskPool& tasks)
        : store_(store), camera_(camera), tasks_(tasks) {}

    struct Started {
        bool already_running;
        SecondWindowWorkerState state;
    };
    Started start(std::string_view reason);
    SecondWindowWorkerState stop(bool stop_capture, std::string_view reason);
    SecondWindowWorkerState state() const { return control_.lock()->state; }

private:
    struct Control {
        SecondWindowWorkerState state;
        std::uint64_t generation = 0;  // of the last start or stop
        Task task;
    };

    void run(std::uint64_t generation, const Scope& scope);
    void publish(const SecondWindowWorkerState& state) {
        store_patch_session_transport(store_, state.transport_patch());
    }

    RuntimeStore& store_;
    const ScreenCamera& camera_;
    TaskPool& tasks_;
    Guarded<Control> control_;
};

}
