#pragma once
#include <cstdint>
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

WindowId window_id(const WindowInfo& window);

// What the tracker looks for. Without names and kinds any window of the game or its client will do.
struct TargetProfile {
    std::vector<std::string> kinds;
    std::vector<std::string> process_names;
    bool require_process_match = false;
};

// Every window that may belong to the game or its client, from the top down.
std::vector<WindowInfo> enumerate_candidates();

// The same window as it is now; nothing once it has gone or has become another.
std::optional<WindowInfo> look_again(const WindowInfo& window);

std::optional<WindowInfo> select_target(std::vector<WindowInfo> candidates, const TargetProfile& profile);

// Nothing when the window is none of the game's or its client's. What is known of it from before stands in for what
// can't be read now.
std::optional<WindowInfo> evaluate_window(const DesktopWindow& window, std::string process_name,
                                          std::optional<WindowId> foreground, const WindowInfo* before = nullptr);

}
