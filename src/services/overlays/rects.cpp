#include "services/overlays/rects.hpp"
#include <cmath>

namespace tarnivel::overlays {

std::optional<Rect> intersect_rects(const Rect& a, const Rect& b) {
    // fmax and fmin pass over what is no number.
    const double left = std::fmax(a.x, b.x), right = std::fmin(a.x + a.width, b.x + b.width);
    const double top = std::fmax(a.y, b.y), bottom = std::fmin(a.y + a.height, b.y + b.height);
    if (!(right - left > 0) || !(bottom - top > 0)) return {};
    return Rect{left, top, right - left, bottom - top};
}

}
