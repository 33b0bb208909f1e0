#include "platform/system/monitors.hpp"
#include <xcb/randr.h>
#include <cmath>
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/system/linux/desktop_settings.hpp"
#include "platform/system/linux/x_connection.hpp"

namespace tarnivel {

namespace {

// As the toolkit that draws our windows finds it: in whole steps, the same on all monitors.
double pixel_scale(const XConnection& display) {
    if (const auto chosen = parse_f64(env_or("GDK_SCALE", "")); chosen && *chosen >= 1) return std::floor(*chosen);
    return std::max(1, desktop_setting(display, "Gdk/WindowScalingFactor").value_or(1));
}

// What "Xft.dpi" says among the display's resources, each on a line of its own.
std::optional<double> resource_dpi(const XConnection& display) {
    const Property resources(display, ask_property(display, display.root(), XCB_ATOM_RESOURCE_MANAGER));
    for (const std::string_view line : split(resources.text(), '\n'))
        if (line.starts_with("Xft.dpi:")) return parse_f64(trim(line.substr(line.find(':') + 1)));
    return {};
}

// How much larger than usual the desktop wants texts. Most desktops say so in place of a scale for everything.
double text_scale(const XConnection& display) {
    constexpr double usual_dpi = 96, parts = 1024;
    auto dpi = desktop_setting(display, "Gdk/UnscaledDPI");
    if (!dpi) dpi = desktop_setting(display, "Xft/DPI");
    const double wanted = dpi ? *dpi / parts : resource_dpi(display).value_or(usual_dpi);
    return wanted / usual_dpi * parse_f64(env_or("GDK_DPI_SCALE", "")).value_or(1);
}

// Our pages grow with the texts as a whole, and only as far as each monitor still has room for a whole one.
double page_scale(double pixels, double text, const std::vector<Monitor>& monitors) {
    constexpr double least_width = 1280, least_height = 720;
    double scale = std::isfinite(text) ? pixels * text : pixels;
    for (const Monitor& monitor : monitors) {
        const double most = std::min(monitor.bounds.width / least_width, monitor.bounds.height / least_height);
        if (most >= 1) scale = std::min(scale, most);
    }
    return std::max(scale, pixels);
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

// How often each picture in a mode is sent; nothing where the display doesn't tell, as virtual ones don't.
std::optional<int> refresh_rate(const xcb_randr_mode_info_t& mode) {
    double lines = mode.vtotal;
    if (mode.mode_flags & XCB_RANDR_MODE_FLAG_DOUBLE_SCAN) lines *= 2;
    if (mode.mode_flags & XCB_RANDR_MODE_FLAG_INTERLACE) lines /= 2;
    const double dots = mode.htotal * lines;
    if (mode.dot_clock == 0 || dots == 0) return {};
    return static_cast<int>(std::lround(mode.dot_clock / dots));
}

// The first output of each monitor, and how often it is drawn. Two round trips for all of them.
class RefreshRates {
public:
    RefreshRates(const XConnection& display, std::span<const xcb_randr_output_t> outputs) {
        const auto asked = ::xcb_randr_get_screen_resources_current(display.get(), display.root());
        const Reply<xcb_randr_get_screen_resources_current_reply_t> resources(
            ::xcb_randr_get_screen_resources_current_reply(display.get(), asked, nullptr));
        if (!resources) return;
        const std::span modes(::xcb_randr_get_screen_resources_current_modes(resources.get()), resources->num_modes);

        std::vector<xcb_randr_get_output_info_cookie_t> outputs_asked;
        for (const xcb_randr_output_t output : outputs)
            outputs_asked.push_back(::xcb_randr_get_output_info(display.get(), output, resources->config_timestamp));
        std::vector<xcb_randr_get_crtc_info_cookie_t> crtcs_asked;
        for (const auto& cookie : outputs_asked) {
            const Reply<xcb_randr_get_output_info_reply_t> output(
                ::xcb_randr_get_output_info_reply(display.get(), cookie, nullptr));
            const xcb_randr_crtc_t crtc = output ? output->crtc : xcb_randr_crtc_t{XCB_NONE};
            crtcs_asked.push_back(::xcb_randr_get_crtc_info(display.get(), crtc, resources->config_timestamp));
        }
        for (const auto& cookie : crtcs_asked) {
            const Reply<xcb_randr_get_crtc_info_reply_t> crtc(
                ::xcb_randr_get_crtc_info_reply(display.get(), cookie, nullptr));
            const auto mode = std::ranges::find(modes, crtc ? crtc->mode : XCB_NONE, &xcb_randr_mode_info_t::id);
            rates_.push_back(mode == modes.end() ? std::nullopt : refresh_rate(*mode));
        }
    }

    std::optional<int> of(std::size_t output) const { return output < rates_.size() ? rates_[output] : std::nullopt; }

private:
    std::vector<std::optional<int>> rates_;
};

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
        std::vector<xcb_randr_output_t> outputs;
        for (auto next = ::xcb_randr_get_monitors_monitors_iterator(reply.get()); next.rem;
             ::xcb_randr_monitor_info_next(&next)) {
            const xcb_randr_monitor_info_t& info = *next.data;
            monitors.push_back({.name = atom_name(display, info.name),
                                .bounds = {info.x, info.y, info.width, info.height},
                                .primary = info.primary != 0});
            outputs.push_back(info.nOutput ? *::xcb_randr_monitor_info_outputs(&info) : xcb_randr_output_t{XCB_NONE});
        }
        const RefreshRates rates(display, outputs);
        for (std::size_t i = 0; i < monitors.size(); ++i) monitors[i].refresh_hz = rates.of(i);
    }
    if (monitors.empty()) monitors.push_back(TRY(whole_desktop(display)));

    std::ranges::stable_partition(monitors, &Monitor::primary);
    monitors.front().primary = true;
    const double scale = page_scale(pixel_scale(display), text_scale(display), monitors);
    const auto work_area = desktop_work_area(display);
    for (Monitor& monitor : monitors) {
        monitor.scale = scale;
        monitor.work_area = work_area ? common_part(monitor.bounds, *work_area) : monitor.bounds;
        if (monitor.work_area == Bounds{}) monitor.work_area = monitor.bounds;
    }
    return monitors;
}

}
