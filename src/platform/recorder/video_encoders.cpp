#include "platform/recorder/video_encoders.hpp"
#include "platform/recorder/linux/graphics_card.hpp"
#include "platform/recorder/video_encoder.hpp"

namespace tarnivel::recorder {

std::vector<std::string_view> video_encoder_candidates() {
    if (!find_graphics_card()) return {video_encoders::x264};
    return {video_encoders::nvenc, video_encoders::vaapi, video_encoders::x264};
}

const std::vector<std::string_view>& usable_video_encoders() {
    static const std::vector<std::string_view> usable = [] {
        auto encoders = video_encoder_candidates();
        std::erase_if(encoders, [](std::string_view encoder) {
            const std::string name(encoder);
            if (!is_hardware_encoder(encoder)) return !::avcodec_find_encoder_by_name(name.c_str());
            return !open_video_encoder(
                {.width = 1280, .height = 720, .fps = 30, .bitrate_bps = 4'000'000, .encoder = name});
        });
        return encoders;
    }();
    return usable;
}

bool is_hardware_encoder(std::string_view encoder) { return encoder != video_encoders::x264; }

}
