#pragma once
#include "platform/recorder/libav.hpp"
#include "platform/recorder/mp4_sink.hpp"

namespace tarnivel::recorder {

inline constexpr AVRational video_unit{1, 90'000};

Result<Held<AVCodecContext>> open_video_encoder(const SinkSettings& settings);

// Those of video_encoder_candidates() that their drivers let us use.
std::vector<std::string_view> find_usable_video_encoders();

// Pictures are made in the machine's memory. An encoder that works on the graphics card may want them in the card's.
Result<Held<AVFrame>> picture_for(const AVCodecContext& encoder, Held<AVFrame> picture);

}
