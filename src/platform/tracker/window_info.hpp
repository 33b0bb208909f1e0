#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "platform/system/bounds.hpp"

namespace tarnivel {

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
