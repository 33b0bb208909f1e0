#pragma once
#include <functional>
#include "services/bridge/service_context.hpp"

namespace tarnivel::app {

// Makes the companion's managed objects. It asks the program around it whether that is still starting, and tells the
// tray of every change.
struct CompanionSurroundings {
    std::function<bool()> is_launcher_active;
    std::function<void()> sync_tray_menu;
};
void make_companion(const bridge::ServiceContext& context, CompanionSurroundings surroundings);

}
