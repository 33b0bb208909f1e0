/*
 * Applies the computed scale to the real main window and keeps it right afterwards. A new setting
 * is stored first and then read back by apply_main_viewport_contract, which sets panels, size,
 * place and zoom in that order. Move and resize events go through geometry_changed, which waits
 * for them to settle in one background task and then corrects only what is off. Zoom and events
 * are shared between threads through atomics, and the background tasks hold this object, so it
 * must outlive them.
 */
#include "commands/program/main_window_scale.hpp"
#include <cmath>
#include "base/core/log.hpp"
#include "platform/web_view/panels.hpp"
#include "services/diagnostics/viewport.hpp"
#include "services/overlays/windows/window_drag.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::window"};
// Both the wait for events to settle and the delay before the zoom is set a second time.
constexpr auto rest = 200ms;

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
    TRY(store_display_scale_setting(settings_, setting));
    // The setting must already be stored, because the call reads it from there. That call also
    // reports the change; without a window it is reported below.
    if (const auto window = application_.window("main")) return apply_main_viewport_contract(*window);
    changed_();
    return compute_display_scale(primary_monitor(), setting);
}

Result<> MainWindowScale::apply_size(const WebWindow& window, const DisplayScaleInfo& info, bool physical) {
    // The limits of the previous size are lifted first, or they could hold back the new one.
    // Afterwards minimum and maximum are the same, which pins the window to this size.
    TRY(window.set_minimum_size({}));
    TRY(window.set_maximum_size({}));
    // Physical pixels are exact but need a known monitor; otherwise the logical size leaves the
    // conversion to the desktop.
    TRY(physical ? window.set_size(info.physical) : window.set_size(info.logical));
    TRY(window.set_minimum_size(info.logical));
    TRY(window.set_maximum_size(info.logical));
    return window.set_resizable(false);
}

Result<> MainWindowScale::clamp_into_work_area(const WebWindow& window, const Monitor& monitor) {
    // An empty work area gives nothing to clamp against, so the window stays where it is.
    if (monitor.work_area.width == 0 || monitor.work_area.height == 0) return {};
    const PhysicalPosition position = TRY(window.outer_position());
    // The outer size includes the frame, so the whole window is kept inside and not just its page.
    const PhysicalPosition allowed = clamp_window_origin(monitor, position, TRY(window.outer_size()));
    if (allowed == position) return {};
    return window.set_position(allowed);
}

Result<> MainWindowScale::set_zoom(const WebWindow& window, double scale) {
    applied_zoom_ = scale;
    // Each call takes a new number, so a delayed repeat from an earlier call sees that it is
    // outdated and leaves the newer zoom alone.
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
    // Comes after the resize, since the allowed place depends on the new outer size.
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
        // Moving to the primary monitor first makes the next call compute for that one. The window
        // doesn't have its new size yet, so the computed size is used here and the real outer size
        // in the centering afterwards.
        TRY(window->set_position(centered_window_origin(*monitor, info.physical)));
    }
    TRY(apply_main_viewport_contract(*window));
    TRY(center(*window));
    // Failing to show or focus the window doesn't fail the reset. These come before
    // remember_position, which skips a minimised or hidden window.
    static_cast<void>(window->set_minimised(false));
    static_cast<void>(window->show());
    static_cast<void>(window->focus());
    remember_position(*window);
    changed_();
    return {};
}

Result<> MainWindowScale::reset_main_webview_zoom(const WebWindow& window, std::string_view occasion) {
    diagnostics::record_main_viewport_diagnostic(window, fmt::format("{}_before_zoom_reset", occasion));
    // Computed anew, as the monitor or the setting may have changed. Without a monitor the last
    // applied zoom is set again.
    if (const auto monitor = current_monitor(window))
        applied_zoom_ = compute_display_scale(monitor, read_display_scale_setting(settings_)).scale;
    TRY(window.set_zoom(applied_zoom_));
    diagnostics::record_main_viewport_diagnostic(window, fmt::format("{}_after_zoom_reset", occasion));
    return {};
}

Result<> MainWindowScale::fit_to_work_area(const WebWindow& window) {
    // The bounds of a minimised window say nothing about its normal ones, so they are neither
    // corrected nor remembered.
    if (TRY(window.is_minimised())) return {};
    const auto monitor = current_monitor(window);
    if (!monitor) return {};
    const DisplayScaleInfo info = compute_display_scale(monitor, read_display_scale_setting(settings_));
    const PhysicalSize size = TRY(window.inner_size());
    // One pixel of difference is accepted, so rounding by the desktop doesn't cause another
    // resize.
    const bool right_size =
        std::abs(size.width - info.physical.width) <= 1 && std::abs(size.height - info.physical.height) <= 1;
    const auto place = overlays::window_outer_bounds(window);
    // Bounds that can't be read count as in sight, so a failed query alone doesn't move the
    // window.
    const bool in_sight = !place || common_part(monitor->bounds, *place) != Bounds{};  // its monitor may have gone
    // If any of the three is off, all are applied again. The small tolerance keeps floating point
    // noise from counting as a changed zoom.
    if (!right_size || !in_sight || std::fabs(applied_zoom_ - info.scale) >= 0.0005) {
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
    // Only the event that raises the flag starts a task; the others just move the counter on,
    // which makes the waiting task wait longer.
    if (fit_scheduled_.exchange(true)) return;
    tasks_.start("main window fit", [this, window](Scope& scope) {
        // The inner loop repeats until the counter has stood still for a whole rest. A sleep that
        // is cut short also ends it, hence the check for stopping before the fit.
        std::uint64_t seen = 0;
        do {
            // One fit after the last of a stream of events.
            do seen = geometry_events_;
            while (scope.sleep(rest) && seen != geometry_events_);
            if (scope.stopping()) return;
            if (auto fitted = fit_to_work_area(window); !fitted)
                log::warn(target, "window: failed to fit main window to monitor work area",
                          {{"error", fitted.error().text()}});
            // The flag is lowered before the counter is checked again. An event during the fit
            // started no task of its own, so this one goes round once more, unless a newer event
            // has already raised the flag and started another.
            fit_scheduled_ = false;
        } while (seen != geometry_events_ && !fit_scheduled_.exchange(true));
    });
}

// Only a place where the user can see the window again is worth remembering.
void MainWindowScale::remember_position(const WebWindow& window) {
    // A state that can't be read counts as minimised or hidden, so in doubt the old position is
    // kept.
    if (window.is_minimised().value_or(true) || !window.is_visible().value_or(false)) return;
    const auto position = window.outer_position();
    if (!position) return;
    // The top left corner must lie in some work area. If the monitors can't be listed, the list is
    // empty and nothing is stored.
    if (!monitor_containing_point(list_monitors().value_or(std::vector<Monitor>()), *position)) return;
    if (auto stored = store_main_window_position(settings_, *position); !stored)
        log::warn(target, "window: failed to persist main window position", {{"error", stored.error().text()}});
}

}
