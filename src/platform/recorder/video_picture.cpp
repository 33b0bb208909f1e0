#include "platform/recorder/video_picture.hpp"
#include <libyuv.h>
#include <algorithm>

namespace tarnivel::recorder {

namespace {

constexpr int black = 16, grey = 128;  // of the brightness and of the colours

// Both colours have one value for two rows and columns, so a picture can only begin at an even one.
int even(int value) { return value & ~1; }

VideoPlanes part_of(const VideoPlanes& whole, const Bounds& part) {
    const auto at = [&](std::size_t plane, int scale) {
        return whole.data[plane] + part.y / scale * whole.stride[plane] + part.x / scale;
    };
    return {{at(0, 1), at(1, 2), at(2, 2)}, whole.stride, part.width, part.height};
}

void read_pixels(const DisplayPicture& from, const VideoPlanes& into) {
    libyuv::ARGBToI420(from.pixels.data(), 4 * from.width, into.data[0], into.stride[0], into.data[1], into.stride[1],
                       into.data[2], into.stride[2], from.width, from.height);
}

}

Bounds fit_letterbox_rect(std::uint32_t width, std::uint32_t height, std::uint32_t into_width,
                          std::uint32_t into_height) {
    const std::uint64_t w = width, h = height, W = into_width, H = into_height;
    std::uint64_t fitted_width = W, fitted_height = H;
    if (w && h && W && H) {
        if (w * H < h * W)
            fitted_width = std::clamp<std::uint64_t>((w * H + h / 2) / h, 2, W);
        else
            fitted_height = std::clamp<std::uint64_t>((h * W + w / 2) / w, 2, H);
    }
    return {static_cast<int>((W - fitted_width) / 2), static_cast<int>((H - fitted_height) / 2),
            static_cast<int>(fitted_width), static_cast<int>(fitted_height)};
}

void PictureConverter::convert(const DisplayPicture& from, const VideoPlanes& into) {
    if (from.width == into.width && from.height == into.height) return read_pixels(from, into);

    const Bounds fitted =
        fit_letterbox_rect(static_cast<std::uint32_t>(from.width), static_cast<std::uint32_t>(from.height),
                           static_cast<std::uint32_t>(into.width), static_cast<std::uint32_t>(into.height));
    const Bounds place{even(fitted.x), even(fitted.y), std::max(2, even(fitted.width)),
                       std::max(2, even(fitted.height))};
    if (place.width != into.width || place.height != into.height)
        libyuv::I420Rect(into.data[0], into.stride[0], into.data[1], into.stride[1], into.data[2], into.stride[2], 0, 0,
                         into.width, into.height, black, grey, grey);

    // Scaled after the conversion: that is less than half of the values.
    const int half_width = (from.width + 1) / 2, half_height = (from.height + 1) / 2;
    const auto size = static_cast<std::size_t>(from.width) * static_cast<std::size_t>(from.height);
    const auto colour_size = static_cast<std::size_t>(half_width) * static_cast<std::size_t>(half_height);
    unscaled_.resize(size + 2 * colour_size);
    std::uint8_t* const memory = unscaled_.data();
    const VideoPlanes unscaled{{memory, memory + size, memory + size + colour_size},
                               {from.width, half_width, half_width},
                               from.width,
                               from.height};
    read_pixels(from, unscaled);
    const VideoPlanes scaled = part_of(into, place);
    libyuv::I420Scale(unscaled.data[0], unscaled.stride[0], unscaled.data[1], unscaled.stride[1], unscaled.data[2],
                      unscaled.stride[2], unscaled.width, unscaled.height, scaled.data[0], scaled.stride[0],
                      scaled.data[1], scaled.stride[1], scaled.data[2], scaled.stride[2], scaled.width, scaled.height,
                      libyuv::kFilterBox);
}

}
