/*
 * Turns pictures of four bytes a pixel into NV12 and fits them into the video's size. convert()
 * writes straight into the target when the sizes agree; otherwise it converts into its own buffer
 * and scales from there into a centred rectangle, with black around it. That buffer is kept
 * between calls, which is why two threads can't share a converter.
 */
#include "platform/recorder/video_picture.hpp"
#include <libyuv.h>
#include <algorithm>

namespace tarnivel::recorder {

namespace {

constexpr int black = 16, grey = 128;  // of the brightness and of the colours

// Both colours have one value for two rows and columns, so a picture can only begin at an even one.
int even(int value) { return value & ~1; }

// The colour plane has half the rows but as many bytes in a row, two for each pair of pixels. So y
// is halved and x isn't, and both must be even to hit the start of a pair.
VideoPlanes part_of(const VideoPlanes& whole, const Bounds& part) {
    return {{whole.data[0] + part.y * whole.stride[0] + part.x, whole.data[1] + part.y / 2 * whole.stride[1] + part.x},
            whole.stride,
            part.width,
            part.height};
}

void fill_black(const VideoPlanes& planes) {
    libyuv::SetPlane(planes.data[0], planes.stride[0], planes.width, planes.height, black);
    libyuv::SetPlane(planes.data[1], planes.stride[1], planes.width, planes.height / 2, grey);
}

void read_pixels(const DisplayPicture& from, const VideoPlanes& into) {
    libyuv::ARGBToNV12(from.pixels.data(), 4 * from.width, into.data[0], into.stride[0], into.data[1], into.stride[1],
                       from.width, from.height);
}

}

Bounds fit_letterbox_rect(std::uint32_t width, std::uint32_t height, std::uint32_t into_width,
                          std::uint32_t into_height) {
    // In 64 bits, because the products of two 32-bit sizes may not fit into 32.
    const std::uint64_t w = width, h = height, W = into_width, H = into_height;
    std::uint64_t fitted_width = W, fitted_height = H;
    if (w && h && W && H) {
        // Compares the aspect ratios without dividing. For 1280x1024 into 1920x1080, 1382400 is
        // less than 1966080, so the height is filled, the width becomes 1350 and x is 285. If a
        // size is zero, the whole target is returned.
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
    // Rounded down to even numbers, as part_of() needs: an x of 285 becomes 284.
    const Bounds place{even(fitted.x), even(fitted.y), std::max(2, even(fitted.width)),
                       std::max(2, even(fitted.height))};
    // Must come before the scaling, since it paints over the whole target.
    if (place.width != into.width || place.height != into.height) fill_black(into);

    // Scaled after the conversion: that is less than half of the values.
    const int colour_stride = from.width + from.width % 2, colour_rows = (from.height + 1) / 2;
    const auto size = static_cast<std::size_t>(from.width) * static_cast<std::size_t>(from.height);
    unscaled_.resize(size + static_cast<std::size_t>(colour_stride) * static_cast<std::size_t>(colour_rows));
    const VideoPlanes unscaled{
        {unscaled_.data(), unscaled_.data() + size}, {from.width, colour_stride}, from.width, from.height};
    read_pixels(from, unscaled);
    const VideoPlanes scaled = part_of(into, place);
    libyuv::NV12Scale(unscaled.data[0], unscaled.stride[0], unscaled.data[1], unscaled.stride[1], unscaled.width,
                      unscaled.height, scaled.data[0], scaled.stride[0], scaled.data[1], scaled.stride[1], scaled.width,
                      scaled.height, libyuv::kFilterBox);
}

}
