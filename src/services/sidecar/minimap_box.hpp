#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

// Where a map lies in a frame
namespace tarnivel::sidecar {

using MinimapBox = std::array<std::uint32_t, 4>;  // left, top, right and bottom, in pixels
std::optional<MinimapBox> read_minimap_box(const Json& value);
bool minimap_box_valid(const MinimapBox& box);  // a square that is large enough

std::optional<std::uint64_t> panel_box_size(const Json& box);  // the side of such a square

}
