/*
 * Encodes pictures and sound and writes them as a fragmented MP4 file. Pictures are converted on
 * the caller's thread, wait in a short queue and are encoded on a thread of their own; sound is
 * cut into frames and encoded on the thread that brings it. Both ways meet in encode(), where a
 * mutex guards the shared muxer. An error on the encoder's thread is kept and handed out by the
 * next picture call or by finalize(), which ends the queue, empties both encoders and closes the
 * file, in that order.
 */
#include "platform/recorder/mp4_sink.hpp"
extern "C" {
#include <libavutil/imgutils.h>
}
#include <atomic>
#include "base/core/async.hpp"
#include "base/core/own_files.hpp"
#include "platform/recorder/video_encoder.hpp"
#include "platform/recorder/video_picture.hpp"

namespace tarnivel::recorder {

namespace {

constexpr AVRational time_unit{1, 10'000'000};
constexpr AVRational audio_unit{1, audio_rate};
// Counts the pictures allowed when another one arrives: with 3 behind, a fourth is still taken, so
// one can be in the encoder while three wait.
constexpr int most_waiting = 3;
constexpr int audio_bitrate = 128'000;

// One encoder and its part of the file
struct Track {
    Held<AVCodecContext> encoder;
    AVStream* stream = nullptr;
    // Used again for each packet of this track. Each track needs its own, since pictures and sound
    // are encoded on different threads at the same time.
    Held<AVPacket> packet{::av_packet_alloc()};
};

Result<Held<AVCodecContext>> open_audio_encoder() {
    const AVCodec* const codec = ::avcodec_find_encoder(AV_CODEC_ID_AAC);
    if (!codec) return fail("audio_encoder_unavailable");
    Held<AVCodecContext> encoder(::avcodec_alloc_context3(codec));
    encoder->sample_rate = audio_rate;
    encoder->sample_fmt = AV_SAMPLE_FMT_FLTP;
    encoder->time_base = audio_unit;
    encoder->bit_rate = audio_bitrate;
    ::av_channel_layout_default(&encoder->ch_layout, audio_channels);
    // MP4 keeps the encoder's setup in the file's header and not in the packets. The flag counts
    // only if it is set before the encoder is opened.
    encoder->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
    TRY(check_av("audio_encoder_open_failed", ::avcodec_open2(encoder.get(), codec, nullptr)));
    return encoder;
}

// Memory for the pictures that wait for the encoder, used again and again: new one for each picture would cost more
// than all that is done with it before the encoder has it.
class PictureMemory {
public:
    PictureMemory(std::uint32_t width, std::uint32_t height)
        : width_(static_cast<int>(width)),
          height_(static_cast<int>(height)),
          pool_(::av_buffer_pool_init(
              static_cast<std::size_t>(::av_image_get_buffer_size(form, width_, height_, alignment)), nullptr)) {}

    // The buffer goes back to the pool when the last reference to the frame's data is gone. Its
    // contents are whatever was there before, so the caller has to fill the whole picture.
    Result<Held<AVFrame>> next() const {
        Held<AVFrame> frame(::av_frame_alloc());
        frame->format = form;
        frame->width = width_;
        frame->height = height_;
        frame->buf[0] = ::av_buffer_pool_get(pool_.get());
        if (!frame->buf[0]) return fail("video_frame_failed:no memory");
        ::av_image_fill_arrays(frame->data, frame->linesize, frame->buf[0]->data, form, width_, height_, alignment);
        return frame;
    }

private:
    static constexpr AVPixelFormat form = AV_PIX_FMT_NV12;
    // The pool's buffer size and the plane pointers must be worked out with the same number, or
    // the planes would run past the buffer. A width of 1366 gives lines of 1376 bytes.
    static constexpr int alignment = 32;
    const int width_, height_;
    const Held<AVBufferPool> pool_;
};

class FileSink : public Mp4Sink {
public:
    explicit FileSink(const SinkSettings& settings) : settings_(settings) {}
    ~FileSink() override { waiting_.close(); }

    // The order matters: encoders are opened before their streams copy their parameters, and both
    // streams must exist before the header is written. Only a sound encoder that doesn't open is
    // tolerated; a failure to add its stream ends the whole attempt.
    Result<> open() {
        std::error_code error;
        std::filesystem::create_directories(settings_.file.parent_path(), error);
        if (error) return fail("mp4_create_dir_failed:" + error.message());
        AVFormatContext* made = nullptr;
        TRY(check_av("mp4_create_failed", ::avformat_alloc_output_context2(&made, nullptr, "mp4", nullptr)));
        file_.reset(made);
        // A still game is so small that many pieces would wait in memory, and be lost with this process.
        file_->flags |= AVFMT_FLAG_FLUSH_PACKETS;
        video_.encoder = TRY(open_video_encoder(settings_));
        name_ = video_.encoder->codec->name;
        TRY(add_stream(video_));
        if (settings_.audio) {
            // A recording without sound is better than none.
            if (auto encoder = open_audio_encoder()) {
                audio_.encoder = std::move(*encoder);
                TRY(add_stream(audio_));
            }
        }
        TRY(open_file());
        // Puts a header without samples at the front and begins a new fragment at each key frame,
        // so what was written before a sudden end can still be played. Offsets count from each
        // fragment's own start.
        AvOptions options{{"movflags", "frag_keyframe+empty_moov+default_base_moof"}};
        if (auto begun = check_av("mp4_create_failed", ::avformat_write_header(file_.get(), options.get())); !begun) {
            std::error_code ignored;
            std::filesystem::remove(settings_.file, ignored);
            return begun;
        }
        // Comes last because the thread writes packets at once, which the muxer allows only after
        // the header.
        encoding_ = tasks_.start("recorder encoder", [this](Scope& scope) { encode_pictures(scope); });
        return {};
    }

    const std::string& encoder_name() const override { return name_; }
    bool has_audio_stream() const override { return audio_.encoder != nullptr; }
    bool can_accept_video_frame() const override { return behind_ <= most_waiting; }

    // False means that the picture was dropped, not that something broke. Calls must come one at a
    // time: the check for room and the count are separate steps, and the converter is shared.
    Result<bool> write_video_frame(const DisplayPicture& picture, std::int64_t time) override {
        if (auto failure = failure_.copy()) return std::unexpected(*failure);
        if (finalized_ || !can_accept_video_frame()) return false;
        Held<AVFrame> frame = TRY(memory_.next());
        frame->pts = ::av_rescale_q(time, time_unit, video_unit);
        converter_.convert(
            picture,
            {{frame->data[0], frame->data[1]}, {frame->linesize[0], frame->linesize[1]}, frame->width, frame->height});
        // Counted before the picture is offered, since the encoder's thread may finish it and
        // count down before offer() returns.
        ++behind_;
        return waiting_.offer(std::move(frame));
    }

    Result<> write_audio_samples(std::span<const std::int16_t> samples, std::int64_t time) override {
        std::lock_guard lock(audio_mutex_);
        if (finalized_ || !audio_.encoder || samples.empty()) return {};
        // The given time counts only when nothing is left over; otherwise the sound goes on from
        // the samples already counted. With frames of 1024, a call with 2500 samples per channel
        // makes two frames, moves the time on by 2048 and keeps 452 for the next call.
        if (unsent_.empty()) audio_time_ = ::av_rescale_q(time, time_unit, audio_unit);
        unsent_.insert(unsent_.end(), samples.begin(), samples.end());
        const auto size = static_cast<std::size_t>(audio_.encoder->frame_size);
        while (unsent_.size() >= size * audio_channels) TRY(encode_sound(size));
        return {};
    }

    Result<> finalize() override {
        {
            // The flag is set under the mutex that write_audio_samples holds while it encodes. So
            // no sound can reach the encoder after it has been told to finish. A second call does
            // nothing and reports success.
            std::lock_guard lock(audio_mutex_);
            if (finalized_.exchange(true)) return {};
        }
        waiting_.close();
        // The video encoder belongs to that thread until it has ended; only then may it be emptied
        // from here. The trailer has to wait for the last packets of both encoders.
        encoding_.join();
        if (auto failure = failure_.copy()) return std::unexpected(*failure);
        TRY(encode(video_, nullptr));
        if (audio_.encoder) TRY(encode(audio_, nullptr));
        TRY(check_av("mp4_finalize_failed", ::av_write_trailer(file_.get())));
        // Data may still be buffered, so a full disk can show up only here. The pointer becomes
        // null as well.
        return check_av("mp4_finalize_failed", ::avio_closep(&file_->pb));
    }

private:
    Result<> open_file() {
        const OpenFile file = TRY(in("mp4_create_failed", open_for_appending(settings_.file)));
        return check_av("mp4_create_failed", ::avio_open(&file_->pb, path_to(file).c_str(), AVIO_FLAG_WRITE));
    }

    Result<> add_stream(Track& track) {
        track.stream = ::avformat_new_stream(file_.get(), nullptr);
        track.stream->time_base = track.encoder->time_base;
        track.stream->avg_frame_rate = track.encoder->framerate;
        return check_av("mp4_add_stream_failed",
                        ::avcodec_parameters_from_context(track.stream->codecpar, track.encoder.get()));
    }

    void encode_pictures(const Scope& scope) {
        while (auto frame = waiting_.pop(scope)) {
            // The error is stored before the count is reset, so a caller who finds room because of
            // the reset also finds the error.
            if (auto encoded = encode_picture(std::move(*frame)); !encoded) {
                *failure_.lock() = encoded.error();
                behind_ = 0;  // nothing holds the next picture back, and it learns of this
                return;
            }
            --behind_;
        }
    }

    Result<> encode_picture(Held<AVFrame> picture) {
        return encode(video_, TRY(picture_for(*video_.encoder, std::move(picture))).get());
    }

    // The caller holds audio_mutex_ and has made sure that `size` samples for each channel are
    // there.
    Result<> encode_sound(std::size_t size) {
        Held<AVFrame> frame(::av_frame_alloc());
        frame->format = audio_.encoder->sample_fmt;
        frame->nb_samples = static_cast<int>(size);
        frame->sample_rate = audio_rate;
        frame->pts = audio_time_;
        TRY(check_av("audio_frame_failed", ::av_channel_layout_copy(&frame->ch_layout, &audio_.encoder->ch_layout)));
        TRY(check_av("audio_frame_failed", ::av_frame_get_buffer(frame.get(), 0)));
        // The samples come with the channels taking turns, but the encoder wants each channel in a
        // plane of its own, as floats from -1 to 1: -32768 becomes -1.0 and 16384 becomes 0.5.
        for (std::size_t channel = 0; channel < audio_channels; ++channel) {
            auto* const out = reinterpret_cast<float*>(frame->extended_data[channel]);
            for (std::size_t i = 0; i < size; ++i)
                out[i] = static_cast<float>(unsent_[i * audio_channels + channel]) / 32768.0F;
        }
        unsent_.erase(unsent_.begin(), unsent_.begin() + static_cast<std::ptrdiff_t>(size * audio_channels));
        audio_time_ += static_cast<std::int64_t>(size);
        return encode(audio_, frame.get());
    }

    // Without a frame: what the encoder still holds.
    Result<> encode(Track& track, const AVFrame* frame) {
        TRY(check_av("encoder_failed", ::avcodec_send_frame(track.encoder.get(), frame)));
        while (true) {
            // All finished packets are fetched after each frame, so the encoder has room for the
            // next one. EAGAIN means that it wants more input, EOF that it is empty after a null
            // frame; it takes no frames after that.
            const int answer = ::avcodec_receive_packet(track.encoder.get(), track.packet.get());
            if (answer == AVERROR(EAGAIN) || answer == AVERROR_EOF) return {};
            TRY(check_av("encoder_failed", answer));
            if (track.packet->duration == 0 && track.encoder->framerate.num > 0)
                track.packet->duration = video_unit.den / track.encoder->framerate.num;
            // The muxer may have chosen another time unit for the stream when it wrote the header,
            // so the times are converted from the encoder's unit to the stream's.
            track.packet->stream_index = track.stream->index;
            ::av_packet_rescale_ts(track.packet.get(), track.encoder->time_base, track.stream->time_base);
            // Sound and pictures arrive from different threads, and the muxer sorts them by time
            // in a state they share. Writing takes the packet's data over and leaves it blank for
            // the next round.
            std::lock_guard lock(file_mutex_);
            TRY(check_av("mp4_write_failed", ::av_interleaved_write_frame(file_.get(), track.packet.get())));
        }
    }

    const SinkSettings settings_;
    std::string name_;
    std::atomic<bool> finalized_ = false;
    std::atomic<int> behind_ = 0;  // pictures that wait or are being encoded
    const PictureMemory memory_{settings_.width, settings_.height};
    PictureConverter converter_;
    Guarded<std::optional<Error>> failure_;  // of the encoder's thread
    std::mutex audio_mutex_, file_mutex_;
    std::vector<std::int16_t> unsent_;  // sound that doesn't fill a frame yet
    std::int64_t audio_time_ = 0;       // where it begins

    Held<AVFormatContext> file_;
    // The streams these point to belong to file_. Members go in reverse order, so the encoder's
    // task goes before the queue, the encoders and the file that it uses.
    Track video_, audio_;
    Queue<Held<AVFrame>> waiting_;
    TaskPool tasks_;
    Task encoding_;
};

}

Result<std::unique_ptr<Mp4Sink>> Mp4Sink::create(const SinkSettings& settings) {
    auto sink = std::make_unique<FileSink>(settings);
    TRY(sink->open());
    return sink;
}

}
