#include "platform/system/monitors.hpp"

namespace tarnivel {

static std::int64_t distance(const Bounds& a, const Bounds& b) {
    const std::int64_t x = std::max({0, b.x - (a.x + a.width), a.x - (b.x + b.width)});
    const std::int64_t y = std::max({0, b.y - (a.y + a.height), a.y - (b.y + b.height)});
    return x * x + y * y;
}

Bounds common_part(const Bounds& a, const Bounds& b) {
    const int x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    const auto end = [](int start, int length) { return std::int64_t{start} + length; };
    const auto width = std::min(end(a.x, a.width), end(b.x, b.width)) - x;
    const auto height = std::min(end(a.y, a.height), end(b.y, b.height)) - y;
    return width > 0 && height > 0 ? Bounds{x, y, static_cast<int>(width), static_cast<int>(height)} : Bounds{};
}

const Monitor& monitor_for(const std::vector<Monitor>& monitors, const Bounds& bounds) {
    const auto shown = [&](const Monitor& monitor) {
        const Bounds part = common_part(monitor.bounds, bounds);
        return std::pair(std::int64_t{part.width} * part.height, -distance(monitor.bounds, bounds));
    };
    return *std::ranges::max_element(monitors, {}, shown);
}

}
