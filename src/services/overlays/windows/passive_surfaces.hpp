#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>
#include "platform/web_view/web_window.hpp"

namespace tarnivel::overlays {

// What can be clicked on the main overlay while it leaves the mouse to the game, as its page tells it.
struct PassiveSurfaceReport {
    using Rect = std::array<double, 4>;  // left, top, right, bottom, in the page's own pixels
    struct Surface {
        std::string id;
        Rect rect{};
        bool drag = false;                     // moves the overlay
        std::optional<std::string> workspace;  // the panel that it belongs to
        std::vector<Rect> actions, drag_actions;
    };
    std::string session;
    std::uint64_t epoch = 0, sequence = 0;
    std::array<double, 2> viewport{};  // width, height
    std::vector<Surface> surfaces;
    bool renew_only = false;
};

bool validate_passive_surfaces(const PassiveSurfaceReport& report);

// True when clicks on these surfaces reach the page from now on.
Result<bool> apply_passive_surfaces(const WebWindow& caller, const PassiveSurfaceReport& report);

}
