/*
 * Turns the text of a window handle into a measured CaptureTarget. The text becomes a number, the
 * number a window of the desktop, and the window's bounds and state the target. Once the window
 * has been found, a refusal carries the target along, so the caller still learns what was
 * measured.
 */
#include "platform/capture/capture_target.hpp"
#include <charconv>
#include "base/core/text.hpp"
#include "platform/system/monitors.hpp"

namespace tarnivel {

namespace {

std::optional<WindowId> parse_number(std::string_view text, int base) {
    // from_chars takes no leading plus, so it is dropped first.
    if (text.starts_with('+')) text.remove_prefix(1);
    WindowId id = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), id, base);
    // The number must use up the whole text: "12x" stops before the x and is refused, as is an
    // empty text.
    if (error != std::errc() || end != text.data() + text.size()) return {};
    return id;
}

std::optional<WindowId> parse_id(std::string_view text) {
    text = trim(text);
    if (text.starts_with("0x") || text.starts_with("0X")) return parse_number(text.substr(2), 16);
    const auto decimal = parse_number(text, 10);
    // Decimal goes first, so "1234" is 1234, while "1a2b" fails as decimal and is read as
    // hexadecimal, 6699.
    return decimal ? decimal : parse_number(text, 16);
}

// Like a window without a border that covers its monitor
bool fills_monitor(const DesktopWindow& window) {
    const auto monitors = list_monitors();
    if (!monitors) return false;
    const Bounds& monitor = monitor_for(*monitors, window.bounds).bounds;
    const Bounds& outer = window.with_frame;
    const auto is_near = [](int a, int b, int tolerance) { return std::abs(a - b) <= tolerance; };
    // The content is tested besides the frame: on a 1920x1080 monitor it needs at least 1916x1076,
    // so a maximised window that loses 30 rows to a title bar fails with 1050.
    return is_near(outer.x, monitor.x, 2) && is_near(outer.y, monitor.y, 2) && is_near(outer.width, monitor.width, 4) &&
           is_near(outer.height, monitor.height, 4) && window.bounds.width >= monitor.width - 4 &&
           window.bounds.height >= monitor.height - 4;
}

}

Captured<CaptureTarget> parse_window_handle(std::string_view hwnd_text) {
    const auto refuse = [](CaptureStatus status, std::string message, std::optional<CaptureTarget> target = {}) {
        return std::unexpected(CaptureFailure{status, std::move(message), std::move(target), {}});
    };
    const auto id = parse_id(hwnd_text);
    if (!id) return refuse(CaptureStatus::invalid_hwnd, fmt::format("invalid hwnd: {}", hwnd_text));
    const auto window = find_window(*id);
    if (!window) return refuse(CaptureStatus::invalid_hwnd, fmt::format("window handle is not valid: {}", hwnd_text));

    // The handle is written anew as hexadecimal whatever form came in: 6699 becomes "0x1a2b",
    // which parse_id() reads back as the same window.
    CaptureTarget target{.hwnd = *id,
                         .pid = window->pid,
                         .hwnd_text = fmt::format("{:#x}", *id),
                         .client = window->bounds,
                         .window = window->with_frame,
                         .minimized = window->minimized,
                         .fills_monitor = fills_monitor(*window)};
    if (target.minimized)
        return refuse(CaptureStatus::window_minimized, fmt::format("window {} is minimized", target.hwnd_text), target);
    if (target.client.width < 2 || target.client.height < 2)
        return refuse(CaptureStatus::client_rect_empty,
                      fmt::format("window {} has an empty client rect", target.hwnd_text), target);
    return target;
}

}
