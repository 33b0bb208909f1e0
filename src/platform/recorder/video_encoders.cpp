/*
 * Offers hardware encoders before x264 where a graphics card is found, and x264 alone where none
 * is.
 */
#include "platform/recorder/video_encoders.hpp"
#include "platform/recorder/linux/graphics_card.hpp"

namespace tarnivel::recorder {

std::vector<std::string_view> video_encoder_candidates() {
    if (!find_graphics_card()) return {video_encoders::x264};
    return {video_encoders::nvenc, video_encoders::vaapi, video_encoders::x264};
}

bool is_hardware_encoder(std::string_view encoder) { return encoder != video_encoders::x264; }

}
