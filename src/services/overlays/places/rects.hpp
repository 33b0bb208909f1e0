#pragma once
#include <cmath>
#include <optional>

namespace tarnivel {
class Json;
}

namespace tarnivel::overlays {

// Places of overlays are computed in logical pixels, which don't depend on a monitor's scale: top left corner on the
// whole desktop, and size. Physical ones are `Bounds`.
struct LogicalRect {
    double x = 0, y = 0, width = 0, height = 0;
    bool operator==(const LogicalRect&) const = default;
};

// Whether nobody would see a window move from one to the other. Both logical, or both physical.
template <class Rect>
bool rects_nearly_equal(const Rect& a, const Rect& b, double limit = 2) {
    const auto close = [limit](double one, double other) { return std::abs(one - other) < limit; };
    return close(a.x, b.x) && close(a.y, b.y) && close(a.width, b.width) && close(a.height, b.height);
}

Json rect_json(const LogicalRect& rect);  // {"x", "y", "width", "height"}

bool is_finite(const LogicalRect& rect);

// Moved into the area, a little away from its edges; at its top left when it is too large. Keeps its size.
LogicalRect kept_inside(const LogicalRect& rect, const LogicalRect& area);
// From one viewport into another: as far as before from the edge that it was nearest to, or from the middle, in parts
// of the viewport's height. Keeps its size.
LogicalRect carried_over(const LogicalRect& rect, const LogicalRect& from, const LogicalRect& to);
LogicalRect at_whole_pixels(const LogicalRect& rect);  // the same size there

// Nothing when the two only touch.
std::optional<LogicalRect> intersect_rects(const LogicalRect& a, const LogicalRect& b);

}
