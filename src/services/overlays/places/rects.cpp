/*
 * Plain arithmetic on logical rectangles, with no state: turning them into JSON, moving them into
 * an area or from one viewport to another, rounding and intersecting. The moving functions change
 * only the position and hand the size through.
 */
#include "services/overlays/places/rects.hpp"
#include <algorithm>
#include "base/core/json.hpp"

namespace tarnivel::overlays {

Json rect_json(const LogicalRect& rect) {
    return Json::object({{"x", rect.x}, {"y", rect.y}, {"width", rect.width}, {"height", rect.height}});
}

bool is_finite(const LogicalRect& rect) {
    return std::isfinite(rect.x) && std::isfinite(rect.y) && std::isfinite(rect.width) && std::isfinite(rect.height);
}

LogicalRect kept_inside(const LogicalRect& rect, const LogicalRect& area) {
    constexpr double margin = 8;
    // The near edge is applied last, so it wins when the size doesn't fit. In an area from 0 to
    // 1000, a width of 300 wanted at 900 lands at 692, while a width of 1200 lands at 8.
    const auto place = [](double wanted, double size, double from, double room) {
        return std::max(std::min(wanted, from + room - size - margin), from + margin);
    };
    return {place(rect.x, rect.width, area.x, area.width), place(rect.y, rect.height, area.y, area.height), rect.width,
            rect.height};
}

LogicalRect carried_over(const LogicalRect& rect, const LogicalRect& from, const LogicalRect& to) {
    // Both axes grow by the ratio of heights, so `from.height` must not be zero.
    const double growth = to.height / from.height;
    const auto place = [growth](double at, double size, double room_then, double room) {
        // `aside` is how far the rectangle's middle lies from the viewport's middle, negative
        // towards the near edge. With growth 2, a gap of 20 to the right edge becomes 40.
        const double end = room_then - at - size, aside = (at - end) / 2;
        const double nearest = std::min({at, end, std::abs(aside)});
        if (nearest == at) return at * growth;
        return nearest == end ? room - end * growth - size : (room - size) / 2 + aside * growth;
    };
    return {to.x + place(rect.x - from.x, rect.width, from.width, to.width),
            to.y + place(rect.y - from.y, rect.height, from.height, to.height), rect.width, rect.height};
}

LogicalRect at_whole_pixels(const LogicalRect& rect) {
    return {std::round(rect.x), std::round(rect.y), rect.width, rect.height};
}

std::optional<LogicalRect> intersect_rects(const LogicalRect& a, const LogicalRect& b) {
    // fmax and fmin pass over what is no number.
    const double left = std::fmax(a.x, b.x), right = std::fmin(a.x + a.width, b.x + b.width);
    const double top = std::fmax(a.y, b.y), bottom = std::fmin(a.y + a.height, b.y + b.height);
    // Negated comparisons also turn away a NaN that is left when both sides had one.
    if (!(right - left > 0) || !(bottom - top > 0)) return {};
    return LogicalRect{left, top, right - left, bottom - top};
}

}
