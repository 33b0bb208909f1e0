#include "platform/system/monitors.hpp"
#include <xcb/randr.h>
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/system/linux/desktop_settings.hpp"
#include "platform/system/linux/x_connection.hpp"

namespace tarnivel {

namespace {

// As the toolkit that draws our windows finds it: in whole steps, the same on all monitors, and whatever the fonts'
// size is.
double display_scale(const XConnection& display) {
    if (const auto chosen = parse_f64(env_or("GDK_SCALE", "")); chosen && *chosen >= 1) return std::floor(*chosen);
    return std::max(1, desktop_setting(display, "Gdk/WindowScalingFactor").value_or(1));
}

// What panels leave of the whole desktop; nothing when no window manager tells.
std::optional<Bounds> desktop_work_area(const XConnection& display) {
    const auto atoms = display.atoms(std::array{"_NET_WORKAREA", "_NET_CURRENT_DESKTOP"});
    const Property areas(display, ask_property(display, display.root(), atoms[0]));
    const Property current(display, ask_property(display, display.root(), atoms[1]));
    const std::size_t first = std::size_t{current.number()} * 4;
    const auto numbers = areas.numbers();
    if (first + 4 > numbers.size()) return {};
    const auto value = [&](std::size_t i) { return static_cast<int>(numbers[first + i]); };
    return Bounds{value(0), value(1), value(2), value(3)};
}

std::string atom_name(const XConnection& display, xcb_atom_t atom) {
    const Reply<xcb_get_atom_name_reply_t> reply(
        ::xcb_get_atom_name_reply(display.get(), ::xcb_get_atom_name(display.get(), atom), nullptr));
    if (!reply) return {};
    return {::xcb_get_atom_name_name(reply.get()),
            static_cast<std::size_t>(::xcb_get_atom_name_name_length(reply.get()))};
}

Result<Monitor> whole_desktop(const XConnection& display) {
    const Reply<xcb_get_geometry_reply_t> size(
        ::xcb_get_geometry_reply(display.get(), ::xcb_get_geometry(display.get(), display.root()), nullptr));
    if (!size) return fail("no_display");
    return Monitor{.name = "default", .bounds = {0, 0, size->width, size->height}, .primary = true};
}

}

Result<std::vector<Monitor>> list_monitors() {
    const XConnection display = TRY(XConnection::open());
    std::vector<Monitor> monitors;
    const Reply<xcb_randr_get_monitors_reply_t> reply(::xcb_randr_get_monitors_reply(
        display.get(), ::xcb_randr_get_monitors(display.get(), display.root(), true), nullptr));
    if (reply) {
        for (auto next = ::xcb_randr_get_monitors_monitors_iterator(reply.get()); next.rem;
             ::xcb_randr_monitor_info_next(&next)) {
            const xcb_randr_monitor_info_t& info = *next.data;
            monitors.push_back({.name = atom_name(display, info.name),
                                .bounds = {info.x, info.y, info.width, info.height},
                                .primary = info.primary != 0});
        }
    }
    if (monitors.empty()) monitors.push_back(TRY(whole_desktop(display)));

    std::ranges::stable_partition(monitors, &Monitor::primary);
    monitors.front().primary = true;
    const double scale = display_scale(display);
    const auto work_area = desktop_work_area(display);
    for (Monitor& monitor : monitors) {
        monitor.scale = scale;
        monitor.work_area = work_area ? common_part(monitor.bounds, *work_area) : monitor.bounds;
        if (monitor.work_area == Bounds{}) monitor.work_area = monitor.bounds;
    }
    return monitors;
}

}
