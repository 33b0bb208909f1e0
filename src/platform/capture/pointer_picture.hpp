#pragma once
#include <cstdint>
#include <optional>
#include <vector>
#include "platform/system/bounds.hpp"

namespace tarnivel {

// The pointer as it is seen now; pictures of the screen don't have it.
struct PointerPicture {
    Bounds place;                       // on the screen
    std::vector<std::uint32_t> pixels;  // 0xAARRGGBB, the colours multiplied by the first part already
};
std::optional<PointerPicture> pointer_picture();

}
