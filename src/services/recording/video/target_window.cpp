/*
 * Turns the text of a window handle into a number, finds the window by it and then the monitor
 * that shows it, and ends at the first step that fails with that step's own error.
 */
#include "services/recording/video/target_window.hpp"
#include <algorithm>
#include <charconv>
#include "base/core/text.hpp"
#include "platform/system/monitors.hpp"

namespace tarnivel::recording {

namespace {

// Gives 0 for whatever isn't wholly a number: empty text, trailing characters or a value too large
// for WindowId. "0x1a2b" gives 6699, while "1a2b" is read as decimal, stops at the "a" and gives
// 0.
WindowId handle_number(std::string_view text) {
    text = trim(text);
    const bool hexadecimal = text.starts_with("0x") || text.starts_with("0X");
    if (hexadecimal) text.remove_prefix(2);
    if (text.starts_with('+')) text.remove_prefix(1);
    WindowId number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, hexadecimal ? 16 : 10);
    return error == std::errc() && end == text.data() + text.size() ? number : 0;
}

}

Result<TargetWindow> resolve_target_window(std::string_view handle) {
    const WindowId id = handle_number(handle);
    if (id == 0) return fail("target_window_handle_invalid");
    const auto window = find_window(id);
    if (!window) return fail("target_window_invalid");
    const auto monitors = list_monitors();
    if (!monitors) return fail("target_window_monitor_unavailable");
    // monitor_for has to refer into this same list, as the difference of the addresses is the
    // index. The second monitor has index 1 and is reported as 2.
    const auto shown_on = &monitor_for(*monitors, window->bounds) - monitors->data();
    return TargetWindow{.handle = id,
                        .monitor = static_cast<std::uint64_t>(shown_on) + 1,
                        .process_id = window->pid,
                        .client_width = static_cast<std::uint32_t>(std::max(window->bounds.width, 0)),
                        .client_height = static_cast<std::uint32_t>(std::max(window->bounds.height, 0)),
                        .visible = window->visible,
                        .minimized = window->minimized};
}

}
