#pragma once
#include <cstdint>
#include <string_view>

// What the qualities that a player can choose from mean for a video. An unknown one is "balanced".
namespace tarnivel::recording {

struct VideoSize {
    std::uint32_t width = 0, height = 0;
    bool operator==(const VideoSize&) const = default;
};

bool is_recording_quality(std::string_view text);
std::uint32_t quality_fps(std::string_view quality);
VideoSize preset_output_size(std::string_view quality, VideoSize source);  // even sides, never larger than the source
std::uint32_t preset_bitrate_bps(std::string_view quality, VideoSize output);

}
