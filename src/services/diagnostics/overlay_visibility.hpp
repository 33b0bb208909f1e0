#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include "base/core/json.hpp"
#include "platform/system/bounds.hpp"

// How much of the game the overlays covered in the last hour, minute by minute
namespace tarnivel::diagnostics {

struct OverlayVisibleArea {
    std::uint32_t windows = 0;
    std::optional<std::uint64_t> pixels;  // nothing when it isn't known of all of them
};

// What a window of this size shows in these areas. Where they overlap counts once.
std::uint64_t visible_pixels(const std::vector<Bounds>& areas, int width, int height);

class OverlayVisibilityMinutes {
public:
    void record(std::uint64_t now_ms, const std::optional<OverlayVisibleArea>& seen);
    Json snapshot() const;

private:
    struct Minute {
        std::uint64_t start_ms = 0;
        std::uint64_t samples = 0;
        std::optional<OverlayVisibleArea> last;
        std::optional<std::uint32_t> most_windows;
    };
    std::deque<Minute> minutes_;
};

// What may be kept of such a record. What was reduced once stays as it is.
Json sanitize_overlay_visibility_minutes(const Json& value);

}
