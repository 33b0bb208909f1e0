#include "services/companion/presence_worker_state.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

void PresenceWorkerState::start(const Settings& with, std::string_view reason, std::uint64_t now_ms) {
    running = true;
    settings = with;
    started_at_ms = now_ms;
    stopped_at_ms.reset();
    last_reason = reason;
    progress = {.next_presence_at_ms = now_ms,
                .next_watchdog_at_ms = now_ms + settings.watchdog_interval_ms,
                .presence_status = "starting",
                .watchdog_status = "scheduled",
                .catalog_status = settings.refresh_window_catalog ? "starting" : "disabled",
                .start_monitor_status = "starting",
                .start_status = "scheduled",
                .exit_status = "scheduled"};
    if (settings.refresh_window_catalog) progress.next_catalog_at_ms = now_ms;
}

void PresenceWorkerState::stop(std::string_view reason, std::uint64_t now_ms) {
    running = false;
    stopped_at_ms = now_ms;
    last_reason = reason;
    progress.monitored_processes = 0;
    progress.next_presence_at_ms = progress.next_watchdog_at_ms = progress.next_catalog_at_ms = {};
    progress.presence_status = progress.watchdog_status = progress.start_monitor_status = progress.start_status =
        progress.exit_status = "stopped";
    progress.catalog_status = settings.refresh_window_catalog ? "stopped" : "disabled";
}

Json PresenceWorkerState::to_json() const {
    return Json::object({{"schemaVersion", "tarnivel_companion_presence_native_worker_v1"},
                         {"running", running},
                         {"refreshWindowCatalog", settings.refresh_window_catalog},
                         {"presenceIntervalMs", settings.presence_interval_ms},
                         {"processWatchdogIntervalMs", settings.watchdog_interval_ms},
                         {"windowCatalogIntervalMs", settings.catalog_interval_ms},
                         {"startedAtMs", started_at_ms},
                         {"stoppedAtMs", stopped_at_ms},
                         {"tickCount", progress.ticks},
                         {"presenceRefreshCount", progress.presence_refreshes},
                         {"processWatchdogRefreshCount", progress.watchdog_refreshes},
                         {"processStartEventCount", progress.start_events},
                         {"processExitEventCount", progress.exit_events},
                         {"monitoredProcessCount", progress.monitored_processes},
                         {"windowCatalogRefreshCount", progress.catalog_refreshes},
                         {"lastTickAtMs", progress.last_tick_at_ms},
                         {"nextPresenceAtMs", progress.next_presence_at_ms},
                         {"nextProcessWatchdogAtMs", progress.next_watchdog_at_ms},
                         {"nextWindowCatalogAtMs", progress.next_catalog_at_ms},
                         {"lastPresenceStatus", progress.presence_status},
                         {"lastProcessWatchdogStatus", progress.watchdog_status},
                         {"processStartMonitorStatus", progress.start_monitor_status},
                         {"lastProcessStartStatus", progress.start_status},
                         {"lastProcessStartAtMs", progress.last_start_at_ms},
                         {"lastProcessExitStatus", progress.exit_status},
                         {"lastProcessExitAtMs", progress.last_exit_at_ms},
                         {"lastWindowCatalogStatus", progress.catalog_status},
                         {"lastReason", last_reason},
                         {"lastError", ""}});  // nothing that it does can fail
}

Json PresenceWorkerState::transport_patch() const {
    Json patch = Json::object({{"channel", "presence_native_worker"},
                               {"presenceNativeWorkerStatus", running ? "running" : "stopped"},
                               {"presenceNativeWorkerReason", last_reason}});
    const Json state = to_json();
    for (const auto& [key, value] : state.members())
        if (!one_of(key, {"schemaVersion", "running", "startedAtMs", "stoppedAtMs", "lastReason",
                          "lastProcessStartStatus", "lastProcessExitStatus"}))
            patch.set("presenceNativeWorker" + ascii_upper(key.substr(0, 1)) + key.substr(1), value);
    return patch;
}

}
