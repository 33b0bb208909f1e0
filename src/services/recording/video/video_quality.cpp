/*
 * Finds the preset of a quality by its name and works out frame rate, picture size and bitrate
 * from it, the last two also from the size of the picture.
 */
#include "services/recording/video/video_quality.hpp"
#include <algorithm>

namespace tarnivel::recording {

namespace {

struct Preset {
    std::string_view quality;
    std::uint32_t fps;
    VideoSize largest;  // none: as large as the game
    // In halves of the base bitrate that the picture's size gives: 3 means one and a half times
    // the base.
    std::uint32_t half_bitrates;
};
constexpr Preset balanced{"balanced", 20, {}, 2};
constexpr Preset presets[] = {balanced,
                              {"economy", 15, {}, 1},
                              {"high", 30, {}, 3},
                              {"480p20", 20, {854, 480}, 1},
                              {"720p30", 30, {1280, 720}, 2},
                              {"720p60", 60, {1280, 720}, 3},
                              {"1080p30", 30, {1920, 1080}, 2},
                              {"1080p60", 60, {1920, 1080}, 3},
                              {"source30", 30, {}, 2},
                              {"source60", 60, {}, 3}};

const Preset& preset_of(std::string_view quality) {
    const auto found = std::ranges::find(presets, quality, &Preset::quality);
    return found == std::end(presets) ? balanced : *found;
}

// Clears the lowest bit, so 853 becomes 852 and 1 becomes 0.
constexpr std::uint32_t even(std::uint64_t side) { return static_cast<std::uint32_t>(side) & ~1U; }

}

bool is_recording_quality(std::string_view text) {
    return std::ranges::find(presets, text, &Preset::quality) != std::end(presets);
}

std::uint32_t quality_fps(std::string_view quality) { return preset_of(quality).fps; }

VideoSize preset_output_size(std::string_view quality, VideoSize source) {
    const std::uint64_t width = even(source.width), height = even(source.height);
    if (width == 0 || height == 0) return {};
    const VideoSize& largest = preset_of(quality).largest;
    if (largest.width == 0 || (width <= largest.width && height <= largest.height)) return {even(width), even(height)};
    // Compares the two scale factors without dividing; the smaller one decides, so that both sides
    // fit. For 1920x1080 within 854x480, 921600 is less than 922320, so the height decides and the
    // width comes to 853, made even as 852.
    if (largest.height * width < largest.width * height)
        return {even(largest.height * width / height), even(largest.height)};
    return {even(largest.width), even(largest.width * height / width)};
}

std::uint32_t preset_bitrate_bps(std::string_view quality, VideoSize output) {
    const std::uint64_t pixels = std::uint64_t{output.width} * output.height;
    // A size right on a limit takes the higher rate: 1920x1080 is exactly 2073600 pixels and gets
    // 6000000, so "1080p60" comes to 3000000 * 3 = 9000000.
    const std::uint32_t base = pixels < 2'073'600 ? 4'000'000 : pixels < 3'686'400 ? 6'000'000 : 10'000'000;
    return base / 2 * preset_of(quality).half_bitrates;
}

}
