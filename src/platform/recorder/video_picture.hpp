#pragma once
#include <array>
#include <cstdint>
#include <vector>
#include "platform/capture/picture_source.hpp"
#include "platform/system/bounds.hpp"

// Pictures of the game become pictures of the video.
namespace tarnivel::recorder {

// Where a source of this size lies in the video: as large as it can be without being distorted, in the middle.
Bounds fit_letterbox_rect(std::uint32_t width, std::uint32_t height, std::uint32_t into_width,
                          std::uint32_t into_height);

// One value a pixel for the brightness, and for each four pixels two for the colours: the form that encoders work with.
struct VideoPlanes {
    std::array<std::uint8_t*, 2> data{};
    std::array<int, 2> stride{};
    int width = 0, height = 0;
};

// Holds the memory that scaling needs, for one thread at a time.
class PictureConverter {
public:
    // What the source doesn't cover is black.
    void convert(const DisplayPicture& from, const VideoPlanes& into);

private:
    std::vector<std::uint8_t> unscaled_;
};

}
