/*
 * Takes the larger of the near edges and the smaller of the far ones, and gives nothing unless
 * both sides are longer than zero.
 */
#include "services/overlays/rects.hpp"
#include <cmath>

namespace tarnivel::overlays {

std::optional<LogicalRect> intersect_rects(const LogicalRect& a, const LogicalRect& b) {
    // fmax and fmin pass over what is no number.
    const double left = std::fmax(a.x, b.x), right = std::fmin(a.x + a.width, b.x + b.width);
    const double top = std::fmax(a.y, b.y), bottom = std::fmin(a.y + a.height, b.y + b.height);
    // Negated, so that NaN ends here too.
    if (!(right - left > 0) || !(bottom - top > 0)) return {};
    return LogicalRect{left, top, right - left, bottom - top};
}

}
