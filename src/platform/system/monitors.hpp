#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/core/result.hpp"
#include "platform/system/bounds.hpp"

namespace tarnivel {

struct Monitor {
    std::string name;
    Bounds bounds;
    Bounds work_area;  // without panels and task bars
    double scale = 1;  // physical pixels for each logical one
    bool primary = false;
    std::optional<int> refresh_hz = {};  // of its present mode, rounded; some displays have none
};

// From any thread. The primary one comes first; never empty. Fails with "no_display" when there is no display.
Result<std::vector<Monitor>> list_monitors();

// The monitor that shows most of the rectangle, else the nearest one.
const Monitor& monitor_for(const std::vector<Monitor>& monitors, const Bounds& bounds);

}
