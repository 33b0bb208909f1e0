#include "services/companion/presence_observation.hpp"
#include "platform/system/idle_time.hpp"
#include "platform/system/monitors.hpp"

namespace tarnivel::companion {

namespace {

std::optional<ForegroundWindow> foreground_window() {
    auto window = active_window().and_then(find_window);
    if (!window) return {};
    ForegroundWindow found{.id = window->id,
                           .title = std::move(window->title),
                           .window_class = std::move(window->class_name),
                           .process_id = window->pid,
                           .bounds = window->with_frame,
                           .is_desktop = window->belongs_to_desktop};
    if (const auto path = process_image_path(window->pid)) found.process_name = path->filename();
    if (const auto monitors = list_monitors()) found.monitor = monitor_for(*monitors, found.bounds).bounds;
    return found;
}

}

ProcessNameTest names_of_games(const GameCatalog& catalog) {
    return [&catalog](std::string_view name) { return catalog.find(name).has_value(); };
}

DesktopSession desktop_session(const std::optional<DesktopSessionStatus>& status) {
    DesktopSession session;
    if (!status) {
        session.reason = "wts_session_query_failed";
        return session;
    }
    session.connection_state = status->active ? "active" : "disconnected";
    session.lock_state = status->locked ? "locked" : "unlocked";
    session.is_interactive = status->active && !status->locked;
    session.input_idle_ms = system_idle_ms();
    session.reason = "wts_session_info_ex";
    return session;
}

std::vector<CompanionGameProcessSnapshot> PresenceSight::processes(const GameCatalog& catalog) const {
    std::vector<CompanionGameProcessSnapshot> found;
    for (ProcessEntry& process : find_processes(names_of_games(catalog)))
        found.push_back({.process_id = process.pid,
                         .process_name = std::move(process.name),
                         .exe_path = process_image_path(process.pid).value_or("")});
    return found;
}

PresenceObservation PresenceSight::observe(const GameCatalog& catalog) const {
    return {processes(catalog), foreground_window(), desktop_session(desktop_session_status())};
}

}
