#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::recorder {

namespace video_encoders {
inline constexpr std::string_view nvenc = "h264_nvenc", vaapi = "h264_vaapi", x264 = "libx264";
}

// Some encoders write rubbish with settings that others need.
enum class EncoderTuning : std::uint8_t { tuned, driver_defaults };

// Those worth a try on this machine, the best first. One that works on the graphics card needs a card.
std::vector<std::string_view> video_encoder_candidates();
bool is_hardware_encoder(std::string_view encoder);

}
