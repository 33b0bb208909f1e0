#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>
#include "platform/web_view/geometry.hpp"
#include "services/overlays/places/newest_report.hpp"

namespace tarnivel::overlays {

// What can be clicked on the main overlay while it leaves the mouse to the game, as its page tells it.
struct PassiveSurfaceReport {
    using Rect = std::array<double, 4>;  // left, top, right, bottom, in the page's own pixels
    struct Surface {
        std::string id;
        Rect rect{};
        bool drag = false;                     // moves the overlay
        std::optional<std::string> workspace;  // the panel that it belongs to
        std::vector<Rect> actions;             // where a click means something; elsewhere a press moves the panel
        std::vector<Rect> drag_actions;        // where it is a click until the pointer moves on
    };
    std::string session;
    std::uint64_t epoch = 0, sequence = 0;
    std::array<double, 2> viewport{};  // width, height
    std::vector<Surface> surfaces;
    bool renew_only = false;
};

bool validate_passive_surfaces(const PassiveSurfaceReport& report);

using PassiveSurfaces = NewestReport<PassiveSurfaceReport>::Kept;

// The page's own pixels for a point of the screen.
LogicalPosition page_position(const PassiveSurfaces& surfaces, int x, int y);
bool contains(const PassiveSurfaceReport::Rect& rect, LogicalPosition point);

// The topmost surface at a point of the page. Those that only move the overlay count for presses alone.
const PassiveSurfaceReport::Surface* passive_surface_hit(const PassiveSurfaces& surfaces, LogicalPosition point,
                                                         bool include_drag_only);

}
