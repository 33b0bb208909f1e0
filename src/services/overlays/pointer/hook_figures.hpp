#pragma once
#include "services/diagnostics/hook_latency.hpp"

namespace tarnivel::overlays {

// What is known of the pointer's hook when a player's mouse feels slow. Counted by several threads, read by anybody.
struct HookFigures {
    using Count = std::atomic<std::uint64_t>;

    explicit HookFigures(const Clock& time) : clock(time), minutes(time) {}

    void registered();
    void removed();
    Json passive_mouse_hook_diagnostic() const;

    const Clock& clock;
    diagnostics::LatencyCounter routing;    // the decision
    diagnostics::LatencyCounter next_hook;  // letting the mouse go on after it
    diagnostics::CallbackMinutes minutes;   // both
    Count edges{0}, suppressed_edges{0}, queued_events{0}, snapshot_contention{0};
    Count installs{0}, removals{0}, registration_failures{0};
    std::atomic<bool> is_working{false};     // there is a thread that would follow the mouse
    std::atomic<bool> is_registered{false};  // and it does
    std::atomic<bool> is_draining{false};    // only for a press that isn't released yet
    std::atomic<bool> is_time_critical{false};

private:
    std::atomic<Duration> registered_for_{Duration()};  // before the present time
    std::atomic<TimePoint> registered_at_{TimePoint()};
};

}
