#pragma once
#include "base/core/result.hpp"
#include "platform/system/windows.hpp"

namespace tarnivel::recording {

// The game's window, as a recording would take it at this moment.
struct TargetWindow {
    WindowId handle = 0;
    std::uint64_t monitor = 0;  // the one that shows it, counted from 1
    std::uint32_t process_id = 0;
    std::uint32_t client_width = 0, client_height = 0;
    bool visible = false, minimized = false;
};

// By the tracker's text for it, such as "0x1a2b". Fails with "target_window_handle_invalid", "target_window_invalid" or
// "target_window_monitor_unavailable".
Result<TargetWindow> resolve_target_window(std::string_view handle);

}
