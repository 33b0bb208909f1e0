#pragma once
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <span>
#include <vector>
#include "base/core/result.hpp"

// Looks at a finished video as a player would: what its first frames show once they are decoded.
namespace tarnivel::recorder {

struct FrameReport {
    std::int64_t timestamp = 0;    // in units of 100 ns
    std::uint64_t zero_share = 0;  // per cent of the frame that nothing was written to
    bool bands_matched = false;    // it shows the encoder trial's test picture: a red, a green and a blue band
    bool corrupted = false;
};

struct VideoInspection {
    std::vector<FrameReport> frames;  // at least one
    std::uint32_t width = 0, height = 0;

    std::size_t corrupted_frames() const;
    std::size_t zero_filled_frames() const;
};

// Fails with a code such as "0x80004005".
Result<VideoInspection> inspect_video_frames(const std::filesystem::path& file, std::size_t wanted);

// Whether a few frames come out whole.
bool run_decode_check(const std::filesystem::path& file);

// One plane of a picture; `step` bytes lie between two values of a row.
struct PicturePlane {
    const std::uint8_t* data = nullptr;
    std::ptrdiff_t stride = 0;
    std::size_t step = 1;

    int at(std::size_t x, std::size_t y) const {
        return data[static_cast<std::ptrdiff_t>(y) * stride + static_cast<std::ptrdiff_t>(x * step)];
    }
};
struct DecodedPicture {
    PicturePlane luma, blue, red;  // the colours at half the size
    std::uint32_t width = 0, height = 0;
};
FrameReport measure_frame(const DecodedPicture& picture);

}
