#pragma once
#include <cstdint>
#include <optional>
#include <string>

namespace tarnivel {

struct Bounds {
    int x = 0, y = 0, width = 0, height = 0;
    bool operator==(const Bounds&) const = default;
};

// A window of the League client or of the game, as the tracker last saw it.
struct WindowInfo {
    std::string handle;
    std::uint32_t process_id = 0;
    std::string process_name;
    std::string title;
    std::string kind;
    bool is_foreground = false;
    bool is_minimized = false;
    bool degraded_process_lookup = false;
    Bounds bounds;
    bool operator==(const WindowInfo&) const = default;
};

}
