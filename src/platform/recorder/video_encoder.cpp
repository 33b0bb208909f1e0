/*
 * Opens H.264 encoders through FFmpeg, finds out which of them work here, and brings pictures into
 * the form an opened one takes. open_video_encoder() fills in the context, adds the tuning and,
 * for VAAPI, a pool of pictures on the card, all before avcodec_open2(). The pool's presence in
 * `hw_frames_ctx` later tells picture_for() that a picture must be copied to the card.
 */
#include "platform/recorder/video_encoder.hpp"
extern "C" {
#include <libavutil/hwcontext.h>
}
#include "platform/recorder/video_encoders.hpp"

namespace tarnivel::recorder {

namespace {

constexpr int seconds_between_key_frames = 2;
constexpr int most_pictures_on_card = 20;

Result<> keep_pictures_on_card(AVCodecContext& encoder) {
    constexpr std::string_view unavailable = "hardware_encoder_unavailable";
    AVBufferRef* opened = nullptr;
    TRY(check_av(unavailable, ::av_hwdevice_ctx_create(&opened, AV_HWDEVICE_TYPE_VAAPI, nullptr, nullptr, 0)));
    // The frames context takes a reference of its own to the device, so this one may end with the
    // function.
    const Held<AVBufferRef> device(opened);
    Held<AVBufferRef> pictures(::av_hwframe_ctx_alloc(device.get()));
    if (!pictures) return fail(std::string(unavailable));
    auto& form = *reinterpret_cast<AVHWFramesContext*>(pictures->data);
    form.format = AV_PIX_FMT_VAAPI;
    // The pool needs the layout of the pictures in memory, so `pix_fmt` must be read here before
    // it is replaced by the VAAPI format further down.
    form.sw_format = encoder.pix_fmt;
    form.width = encoder.width;
    form.height = encoder.height;
    form.initial_pool_size = most_pictures_on_card;
    TRY(check_av(unavailable, ::av_hwframe_ctx_init(pictures.get())));
    encoder.pix_fmt = form.format;
    // The encoder's context owns the pool from here on and frees it with itself.
    encoder.hw_frames_ctx = pictures.release();
    return {};
}

// What makes an encoder quick and steady enough for a game that is being played
void tune(AVCodecContext& encoder, AvOptions& options) {
    const auto set = [&](const char* name, const char* value) { ::av_dict_set(options.get(), name, value, 0); };
    const std::string_view name = encoder.codec->name;
    encoder.rc_max_rate = encoder.bit_rate;
    // The buffer holds one second at the full rate: 4'000'000 bits for 4'000'000 bits a second.
    // The limit keeps a huge rate within an int.
    encoder.rc_buffer_size = static_cast<int>(std::min<std::int64_t>(encoder.bit_rate, INT32_MAX / 2));
    if (name == video_encoders::nvenc) {
        set("tune", "ll");
        set("rc", "vbr");
    } else if (name == video_encoders::vaapi) {
        set("async_depth", "2");
    } else {
        set("profile", "main");
        set("sc_threshold", "0");  // key frames stand only where a piece of the file begins
        set("rc-lookahead", "0");
    }
}

}

Result<Held<AVCodecContext>> open_video_encoder(const SinkSettings& settings) {
    const AVCodec* const codec = ::avcodec_find_encoder_by_name(settings.encoder.c_str());
    if (!codec) return fail("hardware_encoder_unavailable");
    Held<AVCodecContext> encoder(::avcodec_alloc_context3(codec));
    encoder->width = static_cast<int>(settings.width);
    encoder->height = static_cast<int>(settings.height);
    encoder->pix_fmt = AV_PIX_FMT_NV12;
    encoder->time_base = video_unit;
    encoder->framerate = {static_cast<int>(settings.fps), 1};
    encoder->bit_rate = settings.bitrate_bps;
    // Counted in pictures, so 30 a second give a key frame at least every 60.
    encoder->gop_size = seconds_between_key_frames * encoder->framerate.num;
    encoder->max_b_frames = 0;  // they would make the first picture late, and nothing in the file could say so
    encoder->colorspace = AVCOL_SPC_SMPTE170M;  // as the pictures are converted
    encoder->color_range = AVCOL_RANGE_MPEG;
    // Puts the stream's headers into the context's extradata, where an MP4 file needs them,
    // instead of before each key frame.
    encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    AvOptions options;
    if (settings.encoder == video_encoders::x264) {
        encoder->thread_count = 4;  // more would each hold a picture back
        ::av_dict_set(options.get(), "preset", "superfast", 0);
    }
    if (settings.tuning == EncoderTuning::tuned) tune(*encoder, options);
    if (settings.encoder == video_encoders::vaapi) TRY(keep_pictures_on_card(*encoder));
    TRY(check_av("video_encoder_open_failed", ::avcodec_open2(encoder.get(), codec, options.get())));
    return encoder;
}

std::vector<std::string_view> find_usable_video_encoders() {
    auto encoders = video_encoder_candidates();
    std::erase_if(encoders, [](std::string_view encoder) {
        // An encoder for hardware can be built into the library and still lack a card or driver,
        // so it is opened on trial and closed again. For the others it is enough that the library
        // has them.
        const std::string name(encoder);
        if (!is_hardware_encoder(encoder)) return !::avcodec_find_encoder_by_name(name.c_str());
        return !open_video_encoder(
            {.width = 1280, .height = 720, .fps = 30, .bitrate_bps = 4'000'000, .encoder = name});
    });
    return encoders;
}

Result<Held<AVFrame>> picture_for(const AVCodecContext& encoder, Held<AVFrame> picture) {
    if (!encoder.hw_frames_ctx) return picture;
    Held<AVFrame> on_card(::av_frame_alloc());
    TRY(check_av("video_frame_failed", ::av_hwframe_get_buffer(encoder.hw_frames_ctx, on_card.get(), 0)));
    TRY(check_av("video_frame_failed", ::av_hwframe_transfer_data(on_card.get(), picture.get(), 0)));
    // The transfer copies the pixels but not the time, without which the encoder couldn't place
    // the picture. The picture in memory is freed when this returns.
    on_card->pts = picture->pts;
    return on_card;
}

}
