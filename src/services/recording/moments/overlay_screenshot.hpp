#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "platform/system/bounds.hpp"
#include "platform/web_view/geometry.hpp"

// A picture of just that part of the overlay which shows a reminder.
namespace tarnivel::recording {

using GameRect = std::array<double, 4>;  // x, y, width and height as shares of the game's window

struct OverlayPlace {
    PhysicalPosition position;
    PhysicalSize size;
    bool operator==(const OverlayPlace&) const = default;
};

struct OverlayScreenshot {
    GameRect rect;
    PageArea area;
};
// The element's box and the size of its page are {x, y, width, height, vw, vh}, in the page's pixels. Nothing for what
// can't be a reminder, or lies beside the game.
std::optional<OverlayScreenshot> capture_overlay_screenshot(const Json& element, const OverlayPlace& overlay,
                                                            const Bounds& game);

// The picture as text; nothing when it is too large, or shows no writing on something that the game shines through.
std::optional<std::string> decode_overlay_screenshot(std::string_view png);

}
