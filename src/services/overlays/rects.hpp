#pragma once
#include <optional>

namespace tarnivel::overlays {

// Places of overlays are computed in logical pixels, which don't depend on a monitor's scale: top left corner on the
// whole desktop, and size. Physical ones are `Bounds`.
struct LogicalRect {
    double x = 0, y = 0, width = 0, height = 0;
    bool operator==(const LogicalRect&) const = default;
};

// Nothing when the two only touch.
std::optional<LogicalRect> intersect_rects(const LogicalRect& a, const LogicalRect& b);

}
