#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "platform/system/bounds.hpp"
#include "platform/web_view/geometry.hpp"

namespace tarnivel::companion {

// Where the figure's page shows something that can be clicked; the rest of its window is empty.
struct InteractiveRegion {
    std::string id, kind;
    double x = 0, y = 0, width = 0, height = 0;  // in logical pixels, from the window's corner
    std::optional<double> padding;               // takes clicks, too
    bool operator==(const InteractiveRegion&) const = default;
};

std::vector<InteractiveRegion> read_interactive_regions(const Json& list);  // as resources/commands/records.json has it

// Of what a page reports, the first regions that can be right, their values within bounds
std::vector<InteractiveRegion> sanitize_interactive_regions(std::vector<InteractiveRegion> regions);

bool takes_click(const InteractiveRegion& region, LogicalPosition point);
Bounds clickable_area(const InteractiveRegion& region);
Bounds visible_area(const InteractiveRegion& region);

}
