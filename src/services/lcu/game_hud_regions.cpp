/*
 * Computes, from the size of the game's window and the chat scale, the rectangles in which the
 * chat and the scoreboard's enemy side are drawn.
 */
#include "services/lcu/game_hud_regions.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::lcu {

static int pixels(double value) { return static_cast<int>(std::lround(value)); }

bool is_game_size(const Bounds& client) {
    return client.width >= 640 && client.width <= 16384 && client.height >= 360 && client.height <= 8640;
}

std::optional<Bounds> chat_capture_region(const Bounds& client, const GameHudSettings& hud) {
    constexpr int least = 64;
    if (!is_game_size(client)) return {};
    const double scale = 0.75 + 0.25 * std::clamp(hud.chatScale, 0.0, 1.0);
    // At 1920x1080 and full chat scale this is 691.2, and the region becomes 0, 454, 691, 454. At
    // a width of 640 the lower bound of 320 gives way to 46 percent, 294.4.
    const double width = std::min(std::clamp(0.36 * client.width * scale, 320.0, 780.0), 0.46 * client.width);
    const int top = pixels(0.42 * client.height);
    const Bounds region{0, top, pixels(width), std::min(client.height - top, std::max(top, 120))};
    return region.width > least && region.height > least ? std::optional(region) : std::nullopt;
}

std::optional<Bounds> scoreboard_flash_geometry(const Bounds& client) {
    if (!is_game_size(client)) return {};
    const double middle = client.x + 0.5 * client.width;
    // Grows with the height: a 1920x1080 window at 0, 0 ends at 1540.
    const double end = std::min<double>(client.x + client.width, middle + 580.0 * client.height / 1080);
    const int left = pixels(middle), top = pixels(client.y + 0.2 * client.height);
    return Bounds{left, top, pixels(end) - left, pixels(client.y + 0.74 * client.height) - top};
}

}
