#include "services/companion/second_window_worker.hpp"

namespace tarnivel::companion {

SecondWindowWorker::Started SecondWindowWorker::start(std::string_view reason) {
    const auto control = control_.lock();
    SecondWindowWorkerState& state = control->state;
    const bool was_running = state.running;
    if (was_running) {
        state.last_reason = "second_window_native_worker_already_running";
        state.last_error.clear();
    } else {
        store_second_window_running(store_, true, reason);
        const std::uint64_t now_ms = store_.now_ms();
        state = {.running = true,
                 .started_at_ms = now_ms,
                 .next_capture_at_ms = now_ms,
                 .capture_status = "starting",
                 .last_reason = std::string(reason)};
        control->task =
            tasks_.start("companion second window",
                         [this, generation = ++control->generation](Scope& scope) { run(generation, scope); });
    }
    publish(state);
    return {was_running, state};
}

SecondWindowWorkerState SecondWindowWorker::stop(bool stop_capture, std::string_view reason) {
    const auto control = control_.lock();
    control->generation += 1;
    control->task.request_stop();
    if (stop_capture) store_second_window_running(store_, false, reason);
    SecondWindowWorkerState& state = control->state;
    state.running = false;
    state.stopped_at_ms = store_.now_ms();
    state.next_capture_at_ms.reset();
    state.last_reason = reason;
    state.last_error.clear();
    publish(state);
    return state;
}

// It looks every second at least, for a page may have changed what is due.
void SecondWindowWorker::run(std::uint64_t generation, const Scope& scope) {
    using Milliseconds = std::chrono::milliseconds;
    for (bool goes_on = true; goes_on;) {
        store_second_window_capture_tick(store_, camera_, "native_second_window_worker_capture");
        struct Capture {
            bool has_ended;
            std::string_view status;
            std::string error;
            std::optional<std::uint64_t> next_at_ms;
        };
        const auto capture = store_.read([](const RuntimeRecord& record) {
            const SecondWindowCapture& known = record.second_window;
            return Capture{known.awaits_choice() || known.is_unused(), known.status_name(), known.last_error(),
                           known.next_capture_at_ms()};
        });
        const std::uint64_t now_ms = store_.now_ms();
        const std::uint64_t next_ms = std::max(capture.next_at_ms.value_or(0), now_ms);
        const std::uint64_t wait_ms = next_ms == now_ms ? 1000 : next_ms - now_ms;
        {
            const auto control = control_.lock();
            if (control->generation != generation) return;
            SecondWindowWorkerState& state = control->state;
            state.ticks += 1;
            state.last_tick_at_ms = now_ms;
            state.capture_status = capture.status;
            state.last_error = capture.error;
            state.last_reason = "native_second_window_worker_capture";
            state.next_capture_at_ms = now_ms + wait_ms;
            if (capture.has_ended) {
                state.running = false;
                state.stopped_at_ms = now_ms;
                state.next_capture_at_ms.reset();
                state.last_reason = "native_second_window_worker_stopped";
            }
            publish(state);
        }
        goes_on =
            !capture.has_ended && scope.sleep(Milliseconds(std::clamp<std::uint64_t>(wait_ms, 250, 1000))).has_value();
    }
}

Json SecondWindowWorkerState::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_second_window_native_worker_v1"},
                         {"running", running},
                         {"startedAtMs", started_at_ms},
                         {"stoppedAtMs", stopped_at_ms},
                         {"tickCount", ticks},
                         {"lastTickAtMs", last_tick_at_ms},
                         {"nextCaptureAtMs", next_capture_at_ms},
                         {"lastCaptureStatus", capture_status},
                         {"lastReason", last_reason},
                         {"lastError", last_error}});
}

Json SecondWindowWorkerState::transport_patch() const {
    return Json::object({{"channel", "second_window_batch"},
                         {"secondWindowNativeWorkerStatus", running ? "running" : "stopped"},
                         {"secondWindowNativeWorkerReason", last_reason},
                         {"secondWindowNativeWorkerTickCount", ticks},
                         {"secondWindowNativeWorkerLastTickAtMs", last_tick_at_ms},
                         {"secondWindowNativeWorkerNextCaptureAtMs", next_capture_at_ms},
                         {"secondWindowNativeWorkerCaptureStatus", capture_status},
                         {"secondWindowNativeWorkerLastError", last_error}});
}

}
