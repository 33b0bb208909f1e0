#include "commands/program/display_scale.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/log.hpp"
#include "platform/system/pointer.hpp"
#include "platform/web_view/panels.hpp"
#include "services/diagnostics/viewport.hpp"
#include "services/overlays/windows/window_drag.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::window"};
constexpr double base_width = 1440;
constexpr double base_height = 900;
constexpr double smallest_scale = 0.25;
constexpr double smallest_preset = 0.5;
constexpr auto rest = 200ms;
constexpr std::string_view scale_key = "mainWindowScale";
constexpr std::string_view position_key = "mainWindowPosition";

// Whole physical pixels, so that the page never lacks one; the tiny part keeps 2160.0000001 at 2160.
int rounded_up(double pixels) { return static_cast<int>(std::max(1.0, std::ceil(pixels - 1e-7))); }
int rounded_down(double pixels) { return static_cast<int>(std::max(1.0, std::floor(pixels + 1e-7))); }

DisplayScaleInfo info_for(PhysicalSize size, double factor, double scale, unsigned percent, bool fitted) {
    return {{size.width / factor, size.height / factor}, size, scale, percent, fitted};
}

PhysicalSize size_at(double scale, double factor) {
    return {rounded_up(base_width * scale * factor), rounded_up(base_height * scale * factor)};
}

bool is_usable(const Monitor& monitor) {
    return monitor.work_area.width > 0 && monitor.work_area.height > 0 && std::isfinite(monitor.scale) &&
           monitor.scale > 0;
}

Json screen_of(const Monitor& monitor) { return Json::array({monitor.bounds.width, monitor.bounds.height}); }

int clamped(std::int64_t value, int area, int area_size, int size) {
    const std::int64_t largest = std::max<std::int64_t>(area, std::int64_t{area} + area_size - size);
    return static_cast<int>(std::clamp<std::int64_t>(value, area, largest));
}

}

bool is_scale_preset(unsigned percent) { return std::ranges::find(scale_presets, percent) != std::end(scale_presets); }

unsigned normalize_scale_percent(unsigned percent) { return (std::clamp(percent, 50u, 200u) + 5) / 10 * 10; }

DisplayScaleInfo compute_display_scale(const std::optional<Monitor>& monitor, DisplayScaleSetting setting) {
    const unsigned percent = normalize_scale_percent(setting.percent);
    const double scale = percent / 100.0;
    if (!monitor || !is_usable(*monitor))
        return {{base_width * scale, base_height * scale}, size_at(scale, 1), scale, percent, false};

    const Bounds area = monitor->work_area;
    const double factor = monitor->scale;
    auto fits = [&](PhysicalSize size) { return size.width <= area.width && size.height <= area.height; };
    if (const PhysicalSize size = size_at(scale, factor); !setting.auto_fit || fits(size))
        return info_for(size, factor, scale, percent, false);

    for (unsigned lower = percent; lower >= 55;) {
        lower -= 5;
        if (const PhysicalSize size = size_at(lower / 100.0, factor); fits(size))
            return info_for(size, factor, lower / 100.0, lower, true);
    }
    const double fitted = std::clamp(std::min(area.width / (base_width * factor), area.height / (base_height * factor)),
                                     smallest_scale, smallest_preset);
    const PhysicalSize size{rounded_down(base_width * factor * fitted), rounded_down(base_height * factor * fitted)};
    return info_for(size, factor, fitted, static_cast<unsigned>(std::lround(100 * fitted)), true);
}

double panel_scale_for(const std::optional<Monitor>& monitor, DisplayScaleSetting setting) {
    return std::max(1.0, compute_display_scale(monitor, {setting.percent, true}).scale);
}

PhysicalPosition clamp_window_origin(const Monitor& monitor, PhysicalPosition origin, PhysicalSize size) {
    return {clamped(origin.x, monitor.work_area.x, monitor.work_area.width, size.width),
            clamped(origin.y, monitor.work_area.y, monitor.work_area.height, size.height)};
}

PhysicalPosition centered_window_origin(const Monitor& monitor, PhysicalSize size) {
    return clamp_window_origin(monitor,
                               {monitor.work_area.x + (monitor.work_area.width - size.width) / 2,
                                monitor.work_area.y + (monitor.work_area.height - size.height) / 2},
                               size);
}

PhysicalPosition origin_around_point(PhysicalPosition point, const Bounds& window, PhysicalSize size) {
    const auto origin = [](int at, int before, int size_before, int size_now) {
        return at - static_cast<int>(std::lround(double(at - before) * size_now / std::max(size_before, 1)));
    };
    return {origin(point.x, window.x, window.width, size.width), origin(point.y, window.y, window.height, size.height)};
}

std::optional<Monitor> monitor_containing_point(const std::vector<Monitor>& monitors, PhysicalPosition point) {
    for (const Monitor& monitor : monitors) {
        const Bounds& area = monitor.work_area;
        if (point.x >= area.x && point.y >= area.y && point.x < area.x + area.width && point.y < area.y + area.height)
            return monitor;
    }
    return {};
}

DisplayScaleSetting read_display_scale_setting(const settings::Settings& settings) {
    const auto stored = settings.read_setting_value(scale_key);
    const auto percent = stored["userScalePercent"].as_u64();
    return {percent && *percent < 65536 ? normalize_scale_percent(static_cast<unsigned>(*percent)) : 100,
            stored["autoFit"].as_bool().value_or(true)};
}

std::optional<PhysicalPosition> read_main_window_position(const settings::Settings& settings) {
    const auto stored = settings.read_setting_value(position_key);
    const auto x = stored["x"].as_i64(), y = stored["y"].as_i64();
    auto in_range = [](auto value) { return value && *value >= INT32_MIN && *value <= INT32_MAX; };
    if (!in_range(x) || !in_range(y)) return {};
    return PhysicalPosition{static_cast<int>(*x), static_cast<int>(*y)};
}

bool is_screen_of_position(const settings::Settings& settings, const Monitor& monitor) {
    const auto stored = settings.read_setting_value(position_key);
    return stored["screen"].is_null() || stored["screen"] == screen_of(monitor);  // earlier versions didn't know it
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
    if (!position || !size) return monitors->front();
    return monitor_for(*monitors, {position->x, position->y, size->width, size->height});
}

MainWindowScale::MainWindowScale(Application& application, settings::Settings& settings, TaskPool& tasks,
                                 std::function<void()> changed)
    : application_(application), settings_(settings), tasks_(tasks), changed_(std::move(changed)) {}

DisplayScaleInfo MainWindowScale::current_info() const {
    const auto window = application_.window("main");
    return compute_display_scale(window ? current_monitor(*window) : primary_monitor(),
                                 read_display_scale_setting(settings_));
}

Json MainWindowScale::payload(DisplayScaleSetting setting, const DisplayScaleInfo& info) const {
    return Json::object({
        {"userScalePercent", setting.percent},
        {"autoFit", setting.auto_fit},
        {"actualScale", info.scale},
        {"actualScalePercent", info.percent},
        {"autoFitted", info.auto_fitted},
    });
}

Result<DisplayScaleInfo> MainWindowScale::apply_display_scale(DisplayScaleSetting setting) {
    setting.percent = normalize_scale_percent(setting.percent);
    TRY(settings_.commit_setting_value(
        scale_key, Json::object({{"userScalePercent", setting.percent}, {"autoFit", setting.auto_fit}})));
    if (const auto window = application_.window("main")) {
        TRY(hold_under_pointer(*window, compute_display_scale(current_monitor(*window), setting).physical));
        return apply_main_viewport_contract(*window);
    }
    changed_();
    return compute_display_scale(primary_monitor(), setting);
}

// The button by which the player changes the size mustn't move away from his next click.
Result<> MainWindowScale::hold_under_pointer(const WebWindow& window, PhysicalSize size) {
    const auto place = overlays::window_outer_bounds(window);
    const auto pointer = watch_pointer()();
    if (!place || !pointer || !overlays::contains_point(*place, pointer->x, pointer->y)) return {};
    return window.set_position(origin_around_point({pointer->x, pointer->y}, *place, size));
}

Result<> MainWindowScale::apply_size(const WebWindow& window, const DisplayScaleInfo& info, bool physical) {
    TRY(window.set_minimum_size({}));
    TRY(window.set_maximum_size({}));
    TRY(physical ? window.set_size(info.physical) : window.set_size(info.logical));
    TRY(window.set_minimum_size(info.logical));
    TRY(window.set_maximum_size(info.logical));
    return window.set_resizable(false);
}

Result<> MainWindowScale::clamp_into_work_area(const WebWindow& window, const Monitor& monitor) {
    if (monitor.work_area.width == 0 || monitor.work_area.height == 0) return {};
    const PhysicalPosition position = TRY(window.outer_position());
    const PhysicalPosition allowed = clamp_window_origin(monitor, position, TRY(window.outer_size()));
    if (allowed == position) return {};
    return window.set_position(allowed);
}

Result<> MainWindowScale::set_zoom(const WebWindow& window, double scale) {
    applied_zoom_ = scale;
    const std::uint64_t generation = ++zoom_generation_;
    TRY(window.set_zoom(scale));
    // A page that is loading may still take its old zoom back.
    tasks_.start("main window zoom", [this, window, scale, generation](Scope& scope) {
        if (scope.sleep(rest) && zoom_generation_ == generation) static_cast<void>(window.set_zoom(scale));
    });
    return {};
}

Result<DisplayScaleInfo> MainWindowScale::apply_main_viewport_contract(const WebWindow& window) {
    const auto monitor = current_monitor(window);
    const DisplayScaleSetting setting = read_display_scale_setting(settings_);
    const DisplayScaleInfo info = compute_display_scale(monitor, setting);
    scale_panels(application_, panel_scale_for(monitor, setting));
    TRY(apply_size(window, info, monitor.has_value()));
    if (monitor) TRY(clamp_into_work_area(window, *monitor));
    TRY(set_zoom(window, info.scale));
    changed_();
    return info;
}

Result<> MainWindowScale::center(const WebWindow& window) {
    const auto monitor = primary_monitor();
    if (!monitor) return window.centre();
    return window.set_position(centered_window_origin(*monitor, TRY(window.outer_size())));
}

Result<> MainWindowScale::reset_main_window_bounds() {
    const auto window = application_.window("main");
    if (!window) return fail("main window not registered");
    if (const auto monitor = primary_monitor()) {
        const DisplayScaleInfo info = compute_display_scale(monitor, read_display_scale_setting(settings_));
        TRY(window->set_position(centered_window_origin(*monitor, info.physical)));
    }
    TRY(apply_main_viewport_contract(*window));
    TRY(center(*window));
    static_cast<void>(window->set_minimised(false));
    static_cast<void>(window->show());
    static_cast<void>(window->focus());
    remember_position(*window);
    changed_();
    return {};
}

Result<> MainWindowScale::reset_main_webview_zoom(const WebWindow& window, std::string_view occasion) {
    diagnostics::record_main_viewport_diagnostic(window, fmt::format("{}_before_zoom_reset", occasion));
    if (const auto monitor = current_monitor(window))
        applied_zoom_ = compute_display_scale(monitor, read_display_scale_setting(settings_)).scale;
    TRY(window.set_zoom(applied_zoom_));
    diagnostics::record_main_viewport_diagnostic(window, fmt::format("{}_after_zoom_reset", occasion));
    return {};
}

Result<> MainWindowScale::fit_to_work_area(const WebWindow& window) {
    if (TRY(window.is_minimised())) return {};
    const auto monitor = current_monitor(window);
    if (!monitor) return {};
    const DisplayScaleInfo info = compute_display_scale(monitor, read_display_scale_setting(settings_));
    const PhysicalSize size = TRY(window.inner_size());
    const bool right_size =
        std::abs(size.width - info.physical.width) <= 1 && std::abs(size.height - info.physical.height) <= 1;
    if (!right_size || std::fabs(applied_zoom_ - info.scale) >= 0.0005) {
        TRY(apply_size(window, info, true));
        TRY(clamp_into_work_area(window, *monitor));
        TRY(set_zoom(window, info.scale));
        diagnostics::record_main_viewport_diagnostic(window, "monitor_work_area_fit");
        changed_();
    }
    remember_position(window);
    return {};
}

void MainWindowScale::geometry_changed(const WebWindow& window) {
    ++geometry_events_;
    if (fit_scheduled_.exchange(true)) return;
    tasks_.start("main window fit", [this, window](Scope& scope) {
        std::uint64_t seen = 0;
        do {
            // One fit after the last of a stream of events.
            do seen = geometry_events_;
            while (scope.sleep(rest) && seen != geometry_events_);
            if (scope.stopping()) return;
            if (auto fitted = fit_to_work_area(window); !fitted)
                log::warn(target, "window: failed to fit main window to monitor work area",
                          {{"error", fitted.error().text()}});
            fit_scheduled_ = false;
        } while (seen != geometry_events_ && !fit_scheduled_.exchange(true));
    });
}

// Only a place where the user can see the window again is worth remembering.
void MainWindowScale::remember_position(const WebWindow& window) {
    if (window.is_minimised().value_or(true) || !window.is_visible().value_or(false)) return;
    const auto position = window.outer_position();
    if (!position) return;
    const auto monitor = monitor_containing_point(list_monitors().value_or(std::vector<Monitor>()), *position);
    if (!monitor) return;
    const Json value = Json::object({{"x", position->x}, {"y", position->y}, {"screen", screen_of(*monitor)}});
    if (*settings_.read_setting_value(position_key) == value) return;
    if (auto stored = settings_.commit_setting_value(position_key, value); !stored)
        log::warn(target, "window: failed to persist main window position", {{"error", stored.error().text()}});
}

}
