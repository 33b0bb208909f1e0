/*
 * Works out how large the main window and its zoom should be on a given monitor, and where the
 * window may stand. The stored percentage is brought to a whole ten, turned into physical pixels
 * with the monitor's scale factor and, with auto-fit, lowered until the size fits the work area.
 * The arithmetic takes its monitor and setting as arguments; only the functions at the end ask the
 * desktop or the settings store. Sizes and positions are physical pixels unless a type says
 * logical.
 */
#include "commands/program/display_scale.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::commands {

namespace {

constexpr double base_width = 1440;
constexpr double base_height = 900;
// Together with smallest_preset this bounds the free scale that is used when not even 50 percent
// fits.
constexpr double smallest_scale = 0.25;
constexpr double smallest_preset = 0.5;
constexpr std::string_view scale_key = "mainWindowScale";
constexpr std::string_view position_key = "mainWindowPosition";

// Whole physical pixels, so that the page never lacks one; the tiny part keeps 2160.0000001 at 2160.
int rounded_up(double pixels) { return static_cast<int>(std::max(1.0, std::ceil(pixels - 1e-7))); }
int rounded_down(double pixels) { return static_cast<int>(std::max(1.0, std::floor(pixels + 1e-7))); }

// The logical size is derived from the whole pixels, so both sizes describe the same window. The
// factor must not be 0.
DisplayScaleInfo info_for(PhysicalSize size, double factor, double scale, unsigned percent, bool fitted) {
    return {{size.width / factor, size.height / factor}, size, scale, percent, fitted};
}

// At scale 1 on a monitor with factor 1.5 this gives 2160 x 1350.
PhysicalSize size_at(double scale, double factor) {
    return {rounded_up(base_width * scale * factor), rounded_up(base_height * scale * factor)};
}

// Guards the divisions by the monitor's scale in what follows.
bool is_usable(const Monitor& monitor) {
    return monitor.work_area.width > 0 && monitor.work_area.height > 0 && std::isfinite(monitor.scale) &&
           monitor.scale > 0;
}

// Keeps a window's start between the start of the area and the last place where its end still
// fits: 0 to 480 for 1440 pixels in 1920. A window larger than the area gets the area's start. The
// sums are done in 64 bits so that they can't overflow.
int clamped(std::int64_t value, int area, int area_size, int size) {
    const std::int64_t largest = std::max<std::int64_t>(area, std::int64_t{area} + area_size - size);
    return static_cast<int>(std::clamp<std::int64_t>(value, area, largest));
}

}

bool is_scale_preset(unsigned percent) { return std::ranges::find(scale_presets, percent) != std::end(scale_presets); }

// Rounds to the nearest ten with halves going up: 84 gives 80 and 85 gives 90. Clamping comes
// first, so adding 5 can't overflow.
unsigned normalize_scale_percent(unsigned percent) { return (std::clamp(percent, 50u, 200u) + 5) / 10 * 10; }

DisplayScaleInfo compute_display_scale(const std::optional<Monitor>& monitor, DisplayScaleSetting setting) {
    const unsigned percent = normalize_scale_percent(setting.percent);
    const double scale = percent / 100.0;
    // With no usable monitor there is nothing to fit to, so the wanted scale is taken with a
    // factor of 1.
    if (!monitor || !is_usable(*monitor))
        return {{base_width * scale, base_height * scale}, size_at(scale, 1), scale, percent, false};

    const Bounds area = monitor->work_area;
    const double factor = monitor->scale;
    auto fits = [&](PhysicalSize size) { return size.width <= area.width && size.height <= area.height; };
    // Without auto-fit the wanted size stands even if it is larger than the work area.
    if (const PhysicalSize size = size_at(scale, factor); !setting.auto_fit || fits(size))
        return info_for(size, factor, scale, percent, false);

    // Tries steps of 5 down to 50 inclusive. In a work area of 1920 x 1040 with factor 1, 150
    // percent fails on both sides, 120 is still 1080 high, and 115 fits with 1656 x 1035.
    for (unsigned lower = percent; lower >= 55;) {
        lower -= 5;
        if (const PhysicalSize size = size_at(lower / 100.0, factor); fits(size))
            return info_for(size, factor, lower / 100.0, lower, true);
    }
    // The tighter side decides. A work area of 640 x 400 with factor 1 gives 0.444 and a reported
    // 44 percent. Below 0.25 the window stays larger than the area.
    const double fitted = std::clamp(std::min(area.width / (base_width * factor), area.height / (base_height * factor)),
                                     smallest_scale, smallest_preset);
    const PhysicalSize size{rounded_down(base_width * factor * fitted), rounded_down(base_height * factor * fitted)};
    return info_for(size, factor, fitted, static_cast<unsigned>(std::lround(100 * fitted)), true);
}

// Auto-fit is forced on here, whatever the user chose for the main window.
double panel_scale_for(const std::optional<Monitor>& monitor, DisplayScaleSetting setting) {
    return std::max(1.0, compute_display_scale(monitor, {setting.percent, true}).scale);
}

PhysicalPosition clamp_window_origin(const Monitor& monitor, PhysicalPosition origin, PhysicalSize size) {
    return {clamped(origin.x, monitor.work_area.x, monitor.work_area.width, size.width),
            clamped(origin.y, monitor.work_area.y, monitor.work_area.height, size.height)};
}

// A window larger than the area gives a negative half, which the clamp turns into the area's own
// corner.
PhysicalPosition centered_window_origin(const Monitor& monitor, PhysicalSize size) {
    return clamp_window_origin(monitor,
                               {monitor.work_area.x + (monitor.work_area.width - size.width) / 2,
                                monitor.work_area.y + (monitor.work_area.height - size.height) / 2},
                               size);
}

std::optional<Monitor> monitor_containing_point(const std::vector<Monitor>& monitors, PhysicalPosition point) {
    for (const Monitor& monitor : monitors) {
        const Bounds& area = monitor.work_area;
        // The right and bottom edges don't belong to the area, so a point on the seam of two
        // adjoining monitors is found in just one.
        if (point.x >= area.x && point.y >= area.y && point.x < area.x + area.width && point.y < area.y + area.height)
            return monitor;
    }
    return {};
}

DisplayScaleSetting read_display_scale_setting(const settings::Settings& settings) {
    const auto stored = settings.read_setting_value(scale_key);
    const auto percent = stored["userScalePercent"].as_u64();
    // The range check comes before narrowing to unsigned. A missing percentage or 70000 gives 100,
    // while 300 is clamped to 200.
    return {percent && *percent < 65536 ? normalize_scale_percent(static_cast<unsigned>(*percent)) : 100,
            stored["autoFit"].as_bool().value_or(true)};
}

Result<> store_display_scale_setting(settings::Settings& settings, DisplayScaleSetting setting) {
    return settings.commit_setting_value(
        scale_key, Json::object({{"userScalePercent", setting.percent}, {"autoFit", setting.auto_fit}}));
}

std::optional<PhysicalPosition> read_main_window_position(const settings::Settings& settings) {
    const auto stored = settings.read_setting_value(position_key);
    const auto x = stored["x"].as_i64(), y = stored["y"].as_i64();
    // Both coordinates must be present and fit an int; a half-valid pair counts as no position at
    // all.
    auto in_range = [](auto value) { return value && *value >= INT32_MIN && *value <= INT32_MAX; };
    if (!in_range(x) || !in_range(y)) return {};
    return PhysicalPosition{static_cast<int>(*x), static_cast<int>(*y)};
}

Result<> store_main_window_position(settings::Settings& settings, PhysicalPosition position) {
    const Json value = Json::object({{"x", position.x}, {"y", position.y}});
    // An unchanged position isn't stored again, as this is asked after every fit.
    if (*settings.read_setting_value(position_key) == value) return {};
    return settings.store_setting_value(position_key, value);
}

std::optional<Monitor> primary_monitor() {
    const auto monitors = list_monitors();
    return monitors ? std::optional(monitors->front()) : std::nullopt;
}

std::optional<Monitor> current_monitor(const WebWindow& window) {
    const auto monitors = list_monitors();
    if (!monitors) return {};
    const auto position = window.outer_position();
    const auto size = window.outer_size();
    // Without the window's bounds the first monitor has to do, the same one that primary_monitor
    // gives.
    if (!position || !size) return monitors->front();
    return monitor_for(*monitors, {position->x, position->y, size->width, size->height});
}

}
