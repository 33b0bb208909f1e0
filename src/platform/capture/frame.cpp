/*
 * Converts display pixels to frames, cuts parts out of frames and tells black frames from real
 * ones. It counts on rows without gaps, four bytes a pixel from the display and three in a frame,
 * so a pixel's place follows from y times width plus x.
 */
#include "platform/capture/frame.hpp"
#include <algorithm>

namespace tarnivel {

constexpr std::size_t pixel_size = 3;

BgrFrame frame_of(const DisplayPicture& picture) {
    constexpr std::size_t display_pixel_size = 4;
    BgrFrame frame{picture.width, picture.height,
                   std::vector<std::uint8_t>(picture.pixels.size() / display_pixel_size * pixel_size)};
    const std::uint8_t* from = picture.pixels.data();
    std::uint8_t* to = frame.pixels.data();
    // The loop ends on equality, so the picture's size must be a multiple of four bytes.
    for (const std::uint8_t* const end = from + picture.pixels.size(); from != end;
         from += display_pixel_size, to += pixel_size) {
        to[0] = from[0];
        to[1] = from[1];
        to[2] = from[2];
    }
    return frame;
}

BgrFrame crop_frame(const BgrFrame& frame, const Bounds& part) {
    const Bounds kept = common_part(part, {0, 0, frame.width, frame.height});
    // Nothing in common gives an empty frame, not an error.
    if (kept.width <= 0 || kept.height <= 0 || frame.pixels.empty()) return {};
    BgrFrame cropped{.width = kept.width, .height = kept.height, .pixels = {}};
    const auto row_size = static_cast<std::ptrdiff_t>(pixel_size) * kept.width;
    cropped.pixels.reserve(static_cast<std::size_t>(row_size * kept.height));
    for (int y = kept.y; y < kept.y + kept.height; ++y) {
        const auto from =
            frame.pixels.begin() + static_cast<std::ptrdiff_t>(pixel_size) * (std::ptrdiff_t{y} * frame.width + kept.x);
        cropped.pixels.insert(cropped.pixels.end(), from, from + row_size);
    }
    return cropped;
}

bool is_black_frame(const BgrFrame& frame) {
    constexpr std::size_t enough_samples = 4096;
    constexpr std::uint8_t dark = 8, dim = 5, bright = 17;
    // Samples evenly: 1920x1080 has 2,073,600 pixels, which gives a step of 506 and 4,099 samples.
    // Below 8,192 pixels each one is looked at.
    const std::size_t pixels = frame.pixels.size() / pixel_size,
                      step = std::max<std::size_t>(pixels / enough_samples, 1);
    std::uint8_t brightest = 0;
    double samples = 0, dim_ones = 0, bright_ones = 0;
    for (std::size_t pixel = 0; pixel < pixels; pixel += step) {
        const auto* at = frame.pixels.data() + pixel * pixel_size;
        const std::uint8_t light = std::max({at[0], at[1], at[2]});
        brightest = std::max(brightest, light);
        samples += 1;
        dim_ones += light >= dim;
        bright_ones += light >= bright;
    }
    // Without pixels, brightest is 0 and the division is never reached. A few lit pixels don't
    // save a frame: of 4,099 samples, up to 4 may reach 17 and up to 40 may reach 5.
    return brightest <= dark || (bright_ones / samples < 0.001 && dim_ones / samples < 0.01);
}

}
