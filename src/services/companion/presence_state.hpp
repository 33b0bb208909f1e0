#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "platform/system/windows.hpp"
#include "services/companion/game_catalog.hpp"
#include "services/lcu/game_activity.hpp"

// What the companion knows of the player's games, his desktop and the window in front: a part of its record. Times are
// Unix milliseconds.
namespace tarnivel::companion {

// A running process of the catalogue. What it is there comes from the rule that knows it.
struct CompanionGameProcessSnapshot {
    std::uint32_t process_id = 0;  // 0: not known
    std::string process_name;
    std::string exe_path;  // empty when it can't be read
    std::string game_key, game_display_name, process_role;
    std::uint16_t selection_priority = 0;
    bool visual_supported = false;
};
bool is_game_client(const CompanionGameProcessSnapshot& process);  // the game itself

struct GameProcessRecord {
    enum class Status { running, stop_pending, ended };

    CompanionGameProcessSnapshot process;
    Status status = Status::running;
    std::uint64_t first_seen_at_ms = 0, last_seen_at_ms = 0;
    std::uint64_t missed_at_ms = 0;  // when it wasn't there for the first time; counts while its stop is pending
    std::uint64_t ended_at_ms = 0;   // counts once it has ended
};

struct GameProcessEvent {
    std::string_view kind;  // "start", "stop_pending", "stop_cancelled", "stop_ignored_same_name", "stop_confirmed"
    std::uint32_t process_id = 0;
    std::string process_name;
    std::uint64_t at_ms = 0;
    std::string reason;
};

struct ForegroundWindow {
    WindowId id = 0;
    std::string title, window_class;
    std::uint32_t process_id = 0;
    std::string process_name;
    Bounds bounds, monitor;
    bool is_desktop = false;  // the desktop's own background or one of its bars
};

std::string handle_text(WindowId id);  // as pages know windows

struct DesktopSession {
    std::string_view connection_state = "unknown", lock_state = "unknown";
    bool is_interactive = true;
    std::optional<std::uint64_t> input_idle_ms;
    std::string_view reason = "not_observed";
    std::uint64_t observed_at_ms = 0;
};

enum class FullscreenMode { windowed, borderless_fullscreen, exclusive_fullscreen };
std::string_view fullscreen_mode_text(FullscreenMode mode);

// Whether the companion may run at all
struct SessionGate {
    bool allowed = true;
    std::string reason = "allowed";
    bool queue_suspended = false, maintenance_active = false, rebind_required = false, force_logout_required = false;
    bool runtime_allowed = true;
    std::optional<std::uint64_t> updated_at_ms;
};

struct PresenceState : lcu::GamePresence {
    static constexpr std::uint64_t stop_debounce_ms = 500;

    explicit PresenceState(std::uint64_t now_ms = 0);

    SharedGameCatalog catalog;
    std::vector<GameProcessRecord> processes;  // at most 32; those that run stand before those that have ended
    std::vector<GameProcessEvent> events;      // the last 24, the oldest first
    std::optional<CompanionGameProcessSnapshot> current_process;
    std::vector<std::string> running_names, detected_game_keys;  // as the last look found them, repeats included

    DesktopSession desktop_session;
    std::optional<ForegroundWindow> foreground, last_external_foreground;  // the latter isn't the companion's own
    std::optional<std::uint64_t> last_external_foreground_at_ms;
    FullscreenMode fullscreen_mode = FullscreenMode::windowed;

    std::uint64_t event_poll_count = 0, watchdog_count = 0;
    std::optional<std::uint64_t> last_event_poll_at_ms, last_watchdog_at_ms, last_seen_game_at_ms;
    std::string_view last_scan_kind = "runtime_bootstrap";
    std::string last_scan_reason = "runtime_bootstrap";
    SessionGate gate;

    bool detected() const { return current_process.has_value(); }
    std::optional<std::uint64_t> next_stop_recheck_at_ms() const;
    Json to_json() const;
};

// The window in front that counts: behind one of the companion's own it is the last other one. None while the desktop
// is locked.
const std::optional<ForegroundWindow>& effective_capture_target(const PresenceState& presence);

}
