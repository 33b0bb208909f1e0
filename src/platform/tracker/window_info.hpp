#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "platform/system/bounds.hpp"
#include "platform/system/windows.hpp"

namespace tarnivel {

// A window of the League client or of the game, as the tracker last saw it.
struct WindowInfo {
    std::string handle;  // "0x1a2b"
    std::uint32_t process_id = 0;
    std::string process_name;
    std::string title;
    std::string kind;  // "game", "client", "launcher", "title_match", "noise" or "unknown"
    bool is_foreground = false;
    bool is_minimized = false;
    bool degraded_process_lookup = false;  // taken on other evidence than its process
    Bounds bounds;
    bool operator==(const WindowInfo&) const = default;

    Json to_json() const;
};

WindowId parse_handle_text(std::string_view handle);  // 0 when it is none

// Fixed for the life of a tracker.
struct TrackerOptions {
    std::vector<std::string> title_patterns;  // one of them stands in the title; none: the game's own names
    std::vector<std::uint32_t> excluded_process_ids;
    int min_width = 0, min_height = 0;
};

// What the tracker looks for. Without names and kinds any window of the game or its client will do.
struct TargetProfile {
    std::vector<std::string> kinds;
    std::vector<std::string> process_names;
    bool require_process_match = false;
};

// How the windows were judged, for the question why the game isn't found.
struct ScanDiagnostics {
    std::string reason;                     // of the last look at all windows
    std::vector<std::string> entries;       // why the first windows were taken or not
    std::uint32_t open_process_denied = 0;  // these three count for the tracker's life
    std::uint32_t location_changes = 0;
    std::uint32_t quick_rechecks = 0;
    std::uint32_t windows_seen = 0;  // and these since that look
    std::uint32_t visible_windows = 0;
    std::uint32_t title_matches = 0;
    std::uint32_t accepted = 0;
};

// What the windows are judged by.
struct WindowScan {
    const TrackerOptions& options;
    ScanDiagnostics& diagnostics;
    std::optional<WindowId> foreground;
    // Empty when it can't be read, nothing for another user's process.
    std::function<std::optional<std::string>(std::uint32_t pid)> process_name;

    static WindowScan now(const TrackerOptions& options, ScanDiagnostics& diagnostics);
};

// Every window that may belong to the game or its client, from the top down.
std::vector<WindowInfo> enumerate_candidates(const TrackerOptions& options, ScanDiagnostics& diagnostics);

// Nothing when the window is none of the game's or its client's. What is known of it from before stands in for what
// can't be read now.
std::optional<WindowInfo> evaluate_window(const DesktopWindow& window, const WindowScan& scan,
                                          const WindowInfo* before = nullptr);

std::optional<WindowInfo> select_target(std::vector<WindowInfo> candidates, const TargetProfile& profile);

// Whether the player is in this window right now.
bool game_window_is_foreground(const WindowInfo& window);

}
