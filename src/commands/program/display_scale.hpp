#pragma once
#include <optional>
#include <vector>
#include "platform/system/monitors.hpp"
#include "platform/web_view/application.hpp"
#include "services/settings/settings.hpp"

// The main window always lays out in 1440 x 900 logical pixels. The user's display scale makes the window larger or
// smaller and zooms its page by the same factor; with auto-fit it is lowered until the window fits the monitor.
namespace tarnivel::commands {

struct DisplayScaleInfo {
    LogicalSize logical;
    PhysicalSize physical;
    double scale = 1;        // zoom of the page
    unsigned percent = 100;  // the scale that is really used
    bool auto_fitted = false;
};

struct DisplayScaleSetting {
    unsigned percent = 100;
    bool auto_fit = true;
};

inline constexpr unsigned scale_presets[] = {50, 60, 70, 80, 90, 100, 110, 120, 130, 140, 150, 160, 170, 180, 190, 200};
bool is_scale_preset(unsigned percent);
unsigned normalize_scale_percent(unsigned percent);

// What the program's panels over other programs grow by: with the main window, as far as that fits the monitor. They
// are never smaller than the desktop wants them.
double panel_scale_for(const std::optional<Monitor>& monitor, DisplayScaleSetting setting);

DisplayScaleInfo compute_display_scale(const std::optional<Monitor>& monitor, DisplayScaleSetting setting);
PhysicalPosition clamp_window_origin(const Monitor& monitor, PhysicalPosition origin, PhysicalSize size);
PhysicalPosition centered_window_origin(const Monitor& monitor, PhysicalSize size);
std::optional<Monitor> monitor_containing_point(const std::vector<Monitor>& monitors, PhysicalPosition point);

DisplayScaleSetting read_display_scale_setting(const settings::Settings& settings);
Result<> store_display_scale_setting(settings::Settings& settings, DisplayScaleSetting setting);
std::optional<PhysicalPosition> read_main_window_position(const settings::Settings& settings);
Result<> store_main_window_position(settings::Settings& settings, PhysicalPosition position);

// Where the main window is, as the desktop sees it: the monitor under it, else the primary one.
std::optional<Monitor> current_monitor(const WebWindow& window);
std::optional<Monitor> primary_monitor();

}
