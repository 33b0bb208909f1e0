#pragma once
#include <atomic>
#include <functional>
#include "base/core/async.hpp"
#include "commands/program/display_scale.hpp"

namespace tarnivel::commands {

// Keeps size, zoom and place of the main window right while it moves between monitors and runs.
class MainWindowScale {
public:
    // Tells the tray that what it shows may have changed.
    MainWindowScale(Application& application, settings::Settings& settings, TaskPool& tasks,
                    std::function<void()> changed);

    DisplayScaleSetting setting() const { return read_display_scale_setting(settings_); }
    DisplayScaleInfo current_info() const;
    Json payload(DisplayScaleSetting setting, const DisplayScaleInfo& info) const;

    Result<DisplayScaleInfo> apply_display_scale(DisplayScaleSetting setting);  // and remembers it
    Result<DisplayScaleInfo> apply_main_viewport_contract(const WebWindow& window);
    Result<> center(const WebWindow& window);
    Result<> reset_main_window_bounds();
    Result<> reset_main_webview_zoom(const WebWindow& window, std::string_view occasion);  // "initial" or "focus"

    // For every move and resize, and when monitors change: fits the window to its own once things have come to rest.
    void geometry_changed(const WebWindow& window);

private:
    Result<> apply_size(const WebWindow& window, const DisplayScaleInfo& info, bool physical);
    Result<> clamp_into_work_area(const WebWindow& window, const Monitor& monitor);
    Result<> fit_to_work_area(const WebWindow& window);
    Result<> set_zoom(const WebWindow& window, double scale);
    void remember_position(const WebWindow& window);

    Application& application_;
    settings::Settings& settings_;
    TaskPool& tasks_;
    std::function<void()> changed_;
    std::atomic<double> applied_zoom_ = 1;
    std::atomic<std::uint64_t> zoom_generation_ = 0;
    std::atomic<std::uint64_t> geometry_events_ = 0;
    std::atomic<bool> fit_scheduled_ = false;
};

}
