#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>
#include "platform/tracker/window_info.hpp"
#include "services/diagnostics/snapshots.hpp"

namespace tarnivel {
class Application;
}

namespace tarnivel::diagnostics {

// What lies above this library
struct MachinePorts {
    std::function<std::optional<std::uint32_t>()> sidecar_process;
    std::function<std::optional<std::string_view>()> game_window_mode;  // as the game's settings call it
    std::function<std::optional<WindowInfo>()> game_window;             // while it can be seen
};

// Looks in each pass at what the program takes of the machine and how the game is shown, and tells it under the names
// "processPerformance", "systemResources", "gameDisplayObservations", "overlayVisibilityMinutes", "proxyContext" and
// "gameflowObservations".
void watch_machine(Snapshots& snapshots, const Application& application, MachinePorts ports);

}
