#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::evidence {

// When health bars can't be read but the map in the middle of the screen is open, a frame still vouches for where
// allies stand.
struct MinimapPositionReceipt {
    std::string_view game_id;  // as it stands there
    std::uint64_t captured_at_ms = 0, observed_at_ms = 0;
};
// None unless the receipt belongs to the very frame that it lies in.
std::optional<MinimapPositionReceipt> parse_minimap_position_receipt(const Json& evidence);

}
