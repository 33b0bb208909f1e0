#pragma once
#include <optional>
#include "platform/web_view/geometry.hpp"
#include "services/overlays/places/monitor_areas.hpp"
#include "services/overlays/places/window_memories.hpp"

// Where the figure stands, in logical pixels. The panels are placed around it.
namespace tarnivel::companion {

using overlays::LogicalRect;
using overlays::Monitors;

inline constexpr LogicalSize small_figure{64, 64}, least_large_figure{260, 360};

double desktop_scale(const Monitors& monitors);  // all of them have the same

bool is_small_figure(const LogicalRect& rect);
LogicalSize least_figure_size(const LogicalRect& rect);  // of the form that it has there

// Without the task bar: of the monitor that it stands on, or of the first one.
LogicalRect figure_area(const Monitors& monitors, const LogicalRect& rect);
LogicalRect first_figure_area(const Monitors& monitors);

// The figure in another form, its bottom right corner where it was, as far as the area allows.
LogicalRect fit_small_figure(const LogicalRect& rect, const LogicalRect& area);
LogicalRect fit_large_figure(const LogicalRect& rect, const LogicalRect& area, LogicalSize wanted);

// In the corner of the first monitor
LogicalRect default_small_bounds(const Monitors& monitors);
LogicalRect default_pet_character_bounds(const Monitors& monitors);  // the large figure's

// Where it was left, unless that monitor has gone; else the small one's corner.
LogicalRect initial_pet_window_bounds(const Monitors& monitors, const std::optional<LogicalRect>& remembered);

// The large figure's place that goes with this one
LogicalRect expanded_pet_window_bounds(const Monitors& monitors, const std::optional<LogicalRect>& remembered,
                                       const LogicalRect& current);

// The same corner of its monitor, which may be larger or smaller now than when the figure was left there
std::optional<LogicalRect> figure_left_at(const overlays::WindowMemoryStore& memories, std::string_view key,
                                          const Monitors& monitors);

bool is_near_work_area_edge(const Monitors& monitors, const LogicalRect& rect);

}
