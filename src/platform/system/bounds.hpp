#pragma once

namespace tarnivel {

// A rectangle of the screen in physical pixels.
struct Bounds {
    int x = 0, y = 0, width = 0, height = 0;
    bool operator==(const Bounds&) const = default;
};

Bounds common_part(const Bounds& a, const Bounds& b);  // empty when they don't meet

}
