#pragma once
#include <cstdint>
#include <vector>
#include "platform/capture/picture_source.hpp"
#include "platform/system/bounds.hpp"

namespace tarnivel {

// A picture of the screen or a part of it: three bytes a pixel, blue first, without gaps between the rows.
struct BgrFrame {
    int width = 0, height = 0;
    std::vector<std::uint8_t> pixels;
    bool operator==(const BgrFrame&) const = default;
};

BgrFrame frame_of(const DisplayPicture& picture);
BgrFrame crop_frame(const BgrFrame& frame, const Bounds& part);  // what of it lies in the frame
bool is_black_frame(const BgrFrame& frame);                      // nothing was captured, whatever the system says

}
