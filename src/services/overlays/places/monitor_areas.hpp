#pragma once
#include <optional>
#include <span>
#include <vector>
#include "platform/system/monitors.hpp"
#include "platform/web_view/geometry.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/overlays/places/rects.hpp"

// Where overlays may stand: on the game, or on a monitor without its task bar. An empty list of monitors stands for
// one that can't be read.
namespace tarnivel::overlays {

using Monitors = std::vector<Monitor>;
Monitors current_monitors();  // as they were within the last second

// Monitors that are lower count as this high: overlays need that much.
inline constexpr double lowest_work_area = 600;
LogicalRect primary_monitor_workspace_rect(const Monitors& monitors, double lowest = lowest_work_area);

// What all monitors have together, for a game may span several. Any program can give its window the game's name and
// whatever size it likes, and an overlay that followed it would need gigabytes for the picture of its page.
PhysicalSize largest_overlay_size(const Monitors& monitors);

// Of the monitor that holds the rectangle's centre.
LogicalRect monitor_work_area_at(const Monitors& monitors, const Bounds& bounds, double lowest = lowest_work_area);
double scale_at_rect(const Monitors& monitors, const Bounds& bounds);

// Of the monitor under the followed window, be it the game's or its client's.
LogicalRect game_monitor_work_area(const bridge::BridgeState& state, const Monitors& monitors);

// What the game draws in. Nothing while it is minimised, or too small to be played.
std::optional<LogicalRect> game_client_bounds(const bridge::BridgeState& state, const Monitors& monitors);

// The League client's window; nothing while it isn't the one that is followed, or is minimised.
std::optional<LogicalRect> league_client_window_rect(const bridge::BridgeState& state, const Monitors& monitors);

// Nothing where the window is too small to be a game or a client.
std::optional<LogicalRect> logical_bounds_from_physical(const Bounds& bounds, double scale);

// The rectangle itself, when enough of it to be taken hold of lies on some monitor.
std::optional<LogicalRect> monitor_rect_overlapping(const Monitors& monitors, const LogicalRect& rect);

// The one that shares most with the target; among equals the last, and the first where none shares anything.
LogicalRect largest_overlap_rect(const LogicalRect& first, std::span<const LogicalRect> others,
                                 const LogicalRect& target);

}
