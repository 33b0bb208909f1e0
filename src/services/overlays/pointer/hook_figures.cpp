/*
 * Measures how long the mouse hook has been in place and writes this with the other counts as one
 * JSON report. registered and removed mark the ends of each span, and the report adds a running
 * span to the finished ones.
 */
#include "services/overlays/pointer/hook_figures.hpp"

namespace tarnivel::overlays {

void HookFigures::registered() {
    registered_at_ = clock.now();
    is_registered = true;
    ++installs;
}

void HookFigures::removed() {
    // The flag goes down before the span is added to the total. The report reads the total first
    // and the flag after it, so one that sees the new total doesn't add the same span again.
    is_registered = false;
    is_draining = false;
    registered_for_ = registered_for_.load() + (clock.now() - registered_at_.load());
    ++removals;
}

Json HookFigures::passive_mouse_hook_diagnostic() const {
    Duration registered = registered_for_;
    // A hook in place for 5 s, after an earlier span of 10 s, gives 15000 ms.
    if (is_registered) registered += clock.now() - registered_at_.load();
    return Json::object({{"schemaVersion", "passive_mouse_hook_diagnostic_v1"},
                         {"installedMs", std::chrono::floor<std::chrono::milliseconds>(registered).count()},
                         {"minutes", minutes.to_json()},
                         {"p99Kind", "histogram_upper_bound"},
                         {"p99FineResolutionUs", 10},
                         {"p99TailStartUs", 10'240},
                         {"p99TailRelativeErrorPercent", 6.25},
                         {"routing", routing.to_json()},
                         {"nextHook", next_hook.to_json()},
                         {"hookThreadReady", is_registered.load()},
                         {"hookWorkerReady", is_working.load()},
                         {"drainingOwnedPress", is_draining.load()},
                         {"timeCriticalPriority", is_time_critical.load()},
                         {"installCount", installs.load()},
                         {"uninstallCount", removals.load()},
                         {"registrationFailures", registration_failures.load()},
                         {"snapshotContention", snapshot_contention.load()},
                         {"bridgeContention", 0},  // the hook never looks there
                         {"interactionMethod", "ll_hook"},
                         {"passThroughSwitchCount", 0}});  // the overlay never takes the mouse by itself
}

}
