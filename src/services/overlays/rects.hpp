#pragma once
#include <optional>

namespace tarnivel::overlays {

struct Rect {
    double x = 0, y = 0, width = 0, height = 0;  // top left corner and size
    bool operator==(const Rect&) const = default;
};

// Nothing when the two only touch.
std::optional<Rect> intersect_rects(const Rect& a, const Rect& b);

}
