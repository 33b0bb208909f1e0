/*
 * Runs one table of quality names and source sizes through the size, frame rate and bitrate
 * functions. The bitrate is asked for with the size just worked out, so an error in the size can
 * show up there too.
 */
#include "services/recording/video/video_quality.hpp"
#include <gtest/gtest.h>

namespace tarnivel::recording {
namespace {

TEST(VideoQuality, DecidesSizeAndBitrate) {
    // Sizes are fitted to the preset, kept in proportion and cut down to even numbers: 3440x1440
    // at 1920 wide gives 803.7 lines, so 802. A width of 1 becomes 0.
    const struct {
        const char* quality;
        VideoSize source, output;
        std::uint32_t fps, bitrate;
    } cases[] = {
        {"1080p60", {2560, 1440}, {1920, 1080}, 60, 9'000'000},
        {"720p30", {1920, 1200}, {1152, 720}, 30, 4'000'000},
        {"balanced", {1919, 1081}, {1918, 1080}, 20, 4'000'000},
        {"economy", {3840, 2160}, {3840, 2160}, 15, 5'000'000},
        {"480p20", {1920, 1080}, {852, 480}, 20, 2'000'000},
        {"720p60", {800, 600}, {800, 600}, 60, 6'000'000},
        {"1080p30", {3440, 1440}, {1920, 802}, 30, 4'000'000},
        {"source30", {2560, 1440}, {2560, 1440}, 30, 10'000'000},
        {"what?", {1920, 1080}, {1920, 1080}, 20, 6'000'000},
        {"high", {1, 720}, {0, 0}, 30, 6'000'000},
    };
    for (const auto& c : cases) {
        const VideoSize output = preset_output_size(c.quality, c.source);
        EXPECT_EQ(output.width, c.output.width) << c.quality;
        EXPECT_EQ(output.height, c.output.height) << c.quality;
        EXPECT_EQ(quality_fps(c.quality), c.fps) << c.quality;
        EXPECT_EQ(preset_bitrate_bps(c.quality, output), c.bitrate) << c.quality;
    }
}

}
}
