/*
 * Turns a JSON list of four edges into a box and measures it, refusing lists of another length and
 * edges that don't fit 32 bits.
 */
#include "services/sidecar/minimap_box.hpp"
#include <limits>

namespace tarnivel::sidecar {

std::optional<MinimapBox> read_minimap_box(const Json& value) {
    MinimapBox box{};
    if (!value.is_array() || value.size() != box.size()) return {};
    for (std::size_t i = 0; i < box.size(); ++i) {
        const auto edge = value[i].as_u64();
        if (!edge || *edge > std::numeric_limits<std::uint32_t>::max()) return {};
        box[i] = static_cast<std::uint32_t>(*edge);
    }
    return box;
}

bool minimap_box_valid(const MinimapBox& box) {
    constexpr std::uint32_t smallest = 80;
    const auto [left, top, right, bottom] = box;
    // The order of the edges is checked first because the differences are unsigned and would wrap.
    // Edges 1600, 760, 1900, 1060 pass with a side of 300.
    return right >= left && bottom >= top && right - left == bottom - top && right - left >= smallest;
}

std::optional<std::uint64_t> panel_box_size(const Json& value) {
    const auto box = read_minimap_box(value);
    return box && minimap_box_valid(*box) ? std::optional<std::uint64_t>((*box)[2] - (*box)[0]) : std::nullopt;
}

}
