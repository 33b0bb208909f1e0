#pragma once
#include "base/core/async.hpp"
#include "base/core/json.hpp"

// Events from places that must never wait: capture callbacks, the window tracker, a recording that fails. They are
// logged by a task of their own, so many a minute as a log can bear.
namespace tarnivel::diagnostics {

enum class DiagnosticClass { observation, failure, process_exit };

class RecordingEvents {
public:
    void enqueue_recording_diagnostic(DiagnosticClass kind, Json event);
    void run_recording_diagnostic_log(const Scope& scope);
    Json recording_diagnostic_queue_snapshot() const;

private:
    static constexpr std::size_t capacity = 128;
    struct Kept {
        Json first_failure, last_process_exit;
    };
    using Count = std::atomic<std::uint64_t>;

    Queue<Json> queue_{capacity};
    Guarded<Kept> kept_;
    std::atomic<bool> is_used_ = false, has_ended_ = false;
    Count enqueued_ = 0, dropped_full_ = 0, dropped_ended_ = 0, written_ = 0, suppressed_ = 0;
};

// Those of this program
RecordingEvents& recording_events();
inline void enqueue_recording_diagnostic(DiagnosticClass kind, Json event) {
    recording_events().enqueue_recording_diagnostic(kind, std::move(event));
}

}
