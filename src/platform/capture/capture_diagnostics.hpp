#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

// The way that captures take when the caller leaves it to them. This system has no duplicated desktop, and its overlays
// can't be kept out of pictures of the screen, so only the first and the third are ever chosen here.
enum class CaptureRoute : std::uint8_t { own_picture, duplicated_desktop, visible_picture, unavailable };
std::string_view capture_route_text(CaptureRoute route);

struct CaptureDiagnostics {
    bool has_own_pictures = false;      // the display can give a window's own picture
    std::optional<CaptureRoute> route;  // the last one chosen
    std::string_view route_reason;      // "wgc_supported" or "dda_unavailable"

    Json to_json() const;
};

}
