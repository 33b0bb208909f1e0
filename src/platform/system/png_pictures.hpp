#pragma once
#include <cstdint>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

// Pictures that come from elsewhere as PNG
namespace tarnivel {

struct PngKind {
    std::uint32_t width = 0, height = 0;
    enum class Colours { grey, grey_alpha, palette, rgb, rgba } colours = Colours::grey;
};
// To be looked at first: a small file may hold far more points than there is room for.
Result<PngKind> kind_of_png(std::string_view png);

struct RgbaPicture {
    std::uint32_t width = 0, height = 0;
    std::vector<std::uint8_t> pixels;  // four bytes a point, red first, without gaps between the rows
};
Result<RgbaPicture> read_png(std::string_view png);  // fails with the library's words

}
