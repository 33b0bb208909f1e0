#pragma once
#include <cstdint>
#include <string_view>

namespace tarnivel::telemetry {

inline constexpr std::size_t most_minimap_bytes = 262'144;

// Whether these are the small, plain picture of a minimap that they claim to be, and nothing else: they come from
// outside and go on to others. Its points are never drawn here.
bool valid_minimap_png(std::string_view png, std::uint64_t width, std::uint64_t height);

}
