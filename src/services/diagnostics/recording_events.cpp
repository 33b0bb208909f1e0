/*
 * Passes diagnostic events from their callers through a bounded queue to one task that logs them.
 * Enqueueing stamps the event with its class, remembers important ones outside the queue and
 * counts whether the queue took it. The task runs until the queue yields nothing more, and after
 * that new events are only counted as dropped. The snapshot reads the counters one by one, so they
 * needn't be of exactly the same moment.
 */
#include "services/diagnostics/recording_events.hpp"
#include <array>
#include "base/core/log.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr log::Target target{"tarnivel_app_lib::client_diagnostics::recording_events"};
constexpr std::size_t most_in_a_minute = 12, largest_record = 4096;
constexpr std::array<std::string_view, 3> class_names = {"observation", "failure", "process_exit"};

// A record above 4096 bytes is replaced as a whole, since a cut would leave broken JSON.
std::string bounded_diagnostic_json(const Json& event) {
    std::string text = event.to_text();
    if (text.size() <= largest_record) return text;
    return Json::object({{"kind", "diagnostic_record_oversized"}, {"originalBytes", text.size()}, {"truncated", true}})
        .to_text();
}

class MinuteLimit {
public:
    // The minute slides: after 12 admissions the next one has to wait until the oldest is a full
    // minute old. Refused events aren't remembered and so don't prolong the wait.
    bool admit(TimePoint now) {
        while (!logged_.empty() && now - logged_.front() >= 1min) logged_.pop_front();
        if (logged_.size() >= most_in_a_minute) return false;
        logged_.push_back(now);
        return true;
    }

private:
    std::deque<TimePoint> logged_;
};

}

void RecordingEvents::enqueue_recording_diagnostic(DiagnosticClass kind, Json event) {
    if (!event.is_object()) return;
    is_used_ = true;
    // The enum's value is the index, so the names must stay in its order. The logging task reads
    // the class back from this member.
    event.set("diagnosticClass", class_names[static_cast<std::size_t>(kind)]);
    // Done before the queue is asked, so a full queue can't lose these two. The first failure
    // stays for good, while each process exit replaces the last.
    if (kind != DiagnosticClass::observation) {
        const auto kept = kept_.lock();
        if (kind == DiagnosticClass::process_exit) kept->last_process_exit = event;
        if (kind == DiagnosticClass::failure && kept->first_failure.is_null()) kept->first_failure = event;
    }
    if (has_ended_)
        ++dropped_ended_;
    else
        ++(queue_.offer(std::move(event)) ? enqueued_ : dropped_full_);
}

void RecordingEvents::run_recording_diagnostic_log(const Scope& scope) {
    MinuteLimit observations, failures;  // so that the ones never hide the others
    while (auto event = queue_.pop(scope)) {
        const std::string_view kind = std::as_const(*event)["diagnosticClass"].as_text().value_or("");
        const bool is_observation = kind == class_names[0];
        // Failures and process exits share the second limit.
        if (!(is_observation ? observations : failures).admit(scope.clock().now())) {
            ++suppressed_;
            continue;
        }
        ++written_;
        log::write(kind == "failure" ? log::Level::warn : log::Level::info, target, "recording/window diagnostic",
                   {{"diagnostic", bounded_diagnostic_json(*event)}});
    }
    has_ended_ = true;
}

Json RecordingEvents::recording_diagnostic_queue_snapshot() const {
    const Kept kept = kept_.copy();
    Json state = Json::object({{"schemaVersion", "recording_diagnostic_queue_v1"},
                               {"capacity", capacity},
                               {"enqueued", enqueued_.load()},
                               {"droppedFull", dropped_full_.load()},
                               {"droppedDisconnected", dropped_ended_.load()},
                               {"firstFailure", kept.first_failure},
                               {"lastProcessExit", kept.last_process_exit}});
    if (!is_used_) return state;
    state.set("writtenLogEvents", written_.load());
    state.set("suppressedLogEvents", suppressed_.load());
    state.set("maxLogsPerMinute", 2 * most_in_a_minute);
    state.set("maxLogRecordBytes", largest_record);
    return state;
}

RecordingEvents& recording_events() {
    static RecordingEvents events;
    return events;
}

}
