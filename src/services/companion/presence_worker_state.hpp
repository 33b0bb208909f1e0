#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::companion {

// What pages see of the presence worker. Times are Unix milliseconds.
struct PresenceWorkerState {
    using Time = std::optional<std::uint64_t>;
    struct Settings {
        std::uint64_t presence_interval_ms = 2000, watchdog_interval_ms = 10000, catalog_interval_ms = 10000;
        bool refresh_window_catalog = true;
    };
    // What its ticks leave
    struct Progress {
        std::uint64_t ticks = 0, presence_refreshes = 0, watchdog_refreshes = 0, catalog_refreshes = 0;
        std::uint64_t start_events = 0, exit_events = 0, monitored_processes = 0;
        Time last_tick_at_ms, last_start_at_ms, last_exit_at_ms;
        Time next_presence_at_ms, next_watchdog_at_ms, next_catalog_at_ms;
        std::string presence_status = "idle", watchdog_status = "idle", catalog_status = "idle";
        std::string start_monitor_status = "idle", start_status = "idle", exit_status = "idle";
    };

    bool running = false;
    Settings settings;
    Progress progress;
    Time started_at_ms, stopped_at_ms;
    std::string last_reason;

    void start(const Settings& with, std::string_view reason, std::uint64_t now_ms);
    void stop(std::string_view reason, std::uint64_t now_ms);

    Json to_json() const;
    Json transport_patch() const;  // the part of it that stands in the session's transport context
};

}
