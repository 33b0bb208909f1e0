#include "services/companion/presence_state.hpp"
#include <array>

namespace tarnivel::companion {

namespace {

using Status = GameProcessRecord::Status;

Json process_json(const CompanionGameProcessSnapshot& process) {
    return Json::object({{"processId", process.process_id},
                         {"processName", process.process_name},
                         {"exePath", process.exe_path},
                         {"gameKey", process.game_key},
                         {"gameDisplayName", process.game_display_name},
                         {"processRole", process.process_role},
                         {"selectionPriority", process.selection_priority},
                         {"isGameClient", is_game_client(process)},
                         {"visualSupported", process.visual_supported}});
}

Json record_json(const GameProcessRecord& record) {
    constexpr std::array<std::string_view, 3> status_texts{"running", "stop_pending", "ended"};
    const bool is_pending = record.status == Status::stop_pending, has_ended = record.status == Status::ended;
    Json json = process_json(record.process);
    json.set("status", status_texts[static_cast<std::size_t>(record.status)]);
    json.set("firstSeenAtMs", record.first_seen_at_ms);
    json.set("lastSeenAtMs", record.last_seen_at_ms);
    json.set("stopPendingSinceMs", is_pending ? Json(record.missed_at_ms) : Json());
    json.set("stopRecheckDueAtMs", is_pending ? Json(record.missed_at_ms + PresenceState::stop_debounce_ms) : Json());
    json.set("endedAtMs", has_ended ? Json(record.ended_at_ms) : Json());
    json.set("hasReportedStart", true);
    json.set("hasReportedEnd", has_ended);
    return json;
}

Json event_json(const GameProcessEvent& event) {
    return Json::object({{"kind", event.kind},
                         {"processId", event.process_id},
                         {"processName", event.process_name},
                         {"atMs", event.at_ms},
                         {"reason", event.reason}});
}

Json window_json(const std::optional<ForegroundWindow>& window) {
    if (!window) return {};
    return Json::object({{"handle", handle_text(window->id)},
                         {"title", window->title},
                         {"windowClass", window->window_class},
                         {"processId", window->process_id},
                         {"processName", window->process_name},
                         {"x", window->bounds.x},
                         {"y", window->bounds.y},
                         {"width", window->bounds.width},
                         {"height", window->bounds.height},
                         {"monitorX", window->monitor.x},
                         {"monitorY", window->monitor.y},
                         {"monitorWidth", window->monitor.width},
                         {"monitorHeight", window->monitor.height}});
}

Json session_json(const DesktopSession& session) {
    return Json::object({{"supported", true},
                         {"connectionState", session.connection_state},
                         {"lockState", session.lock_state},
                         {"isInteractive", session.is_interactive},
                         {"inputIdleMs", session.input_idle_ms},
                         {"reason", session.reason},
                         {"observedAtMs", session.observed_at_ms}});
}

Json activity_json(const lcu::GameActivity& activity) {
    return Json::object({{"schemaVersion", "tarnivel_companion_game_activity_authority_v1"},
                         {"owner", "companion/runtime_store"},
                         {"gameKey", activity.gameKey},
                         {"adapterId", activity.adapterId},
                         {"source", activity.source},
                         {"connectionGeneration", activity.connectionGeneration},
                         {"connected", activity.connected},
                         {"phaseObserved", activity.phaseObserved},
                         {"stage", lcu::game_activity_stage_text(activity.stage)},
                         {"rawPhase", activity.rawPhase},
                         {"activePlay", activity.activePlay},
                         {"observedAtMs", activity.observedAtMs}});
}

template <class T>
Json list_json(const std::vector<T>& values, Json (*write)(const T&)) {
    Json list = Json::array();
    for (const T& value : values) list.push(write(value));
    return list;
}

}

std::string handle_text(WindowId id) { return fmt::format("{:#x}", id); }

bool is_game_client(const CompanionGameProcessSnapshot& process) { return process.process_role == "gameplay"; }

std::string_view fullscreen_mode_text(FullscreenMode mode) {
    constexpr std::array<std::string_view, 3> texts{"windowed", "borderless_fullscreen", "exclusive_fullscreen"};
    return texts[static_cast<std::size_t>(mode)];
}

PresenceState::PresenceState(std::uint64_t now_ms) : catalog(default_game_catalog(now_ms)) { updatedAtMs = now_ms; }

std::optional<std::uint64_t> PresenceState::next_stop_recheck_at_ms() const {
    std::optional<std::uint64_t> next;
    for (const GameProcessRecord& record : processes) {
        const std::uint64_t due = record.missed_at_ms + stop_debounce_ms;
        if (record.status == Status::stop_pending && due < next.value_or(UINT64_MAX)) next = due;
    }
    return next;
}

Json PresenceState::to_json() const {
    return Json::object({
        {"schemaVersion", "tarnivel_companion_game_presence_v1"},
        {"gameCatalog", catalog->to_json()},
        {"detected", detected()},
        {"detectedGameKeys", detected_game_keys},
        {"currentGameKey", current_process ? current_process->game_key : ""},
        {"runningProcessNames", running_names},
        {"processCatalog", list_json(processes, record_json)},
        {"recentProcessEvents", list_json(events, event_json)},
        {"currentGameProcess", current_process ? process_json(*current_process) : Json()},
        {"desktopSession", session_json(desktop_session)},
        {"foregroundWindow", window_json(foreground)},
        {"lastExternalForegroundWindow", window_json(last_external_foreground)},
        {"lastExternalForegroundAtMs", last_external_foreground_at_ms},
        {"foregroundWindowHandle", foreground ? handle_text(foreground->id) : ""},
        {"foregroundWindowTitle", foreground ? foreground->title : ""},
        {"fullscreenMode", fullscreen_mode_text(fullscreen_mode)},
        {"isExclusiveFullscreen", fullscreen_mode == FullscreenMode::exclusive_fullscreen},
        {"lastSeenGameAtMs", last_seen_game_at_ms},
        {"uiCheckIntervalMs", 2000},
        {"processSyncIntervalMs", 10000},
        {"stopDebounceMs", stop_debounce_ms},
        {"processEventPollCount", event_poll_count},
        {"processWatchdogCount", watchdog_count},
        {"lastProcessEventPollAtMs", last_event_poll_at_ms},
        {"lastProcessWatchdogAtMs", last_watchdog_at_ms},
        {"nextStopRecheckAtMs", next_stop_recheck_at_ms()},
        {"lastProcessScanKind", last_scan_kind},
        {"gameId", nullptr},  // nobody tells the companion which match it is
        {"queueId", nullptr},
        {"mapId", nullptr},
        {"gameActivity", activity_json(gameActivity)},
        {"gameflowPhase", gameflowPhase},
        {"inGame", inGame},
        {"sessionGateAllowed", gate.allowed},
        {"sessionGateReason", gate.reason},
        {"queueSuspended", gate.queue_suspended},
        {"maintenanceActive", gate.maintenance_active},
        {"rebindRequired", gate.rebind_required},
        {"forceLogoutRequired", gate.force_logout_required},
        {"runtimeAllowed", gate.runtime_allowed},
        {"lastGateUpdateAtMs", gate.updated_at_ms},
        {"lastScanReason", last_scan_reason},
        {"updatedAtMs", updatedAtMs},
    });
}

// Whoever notes a window in front keeps the last other one beside it, and forgets it when the desktop is locked.
const std::optional<ForegroundWindow>& effective_capture_target(const PresenceState& presence) {
    return presence.foreground ? presence.last_external_foreground : presence.foreground;
}

}
