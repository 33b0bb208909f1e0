#pragma once
#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include "base/core/result.hpp"
#include "platform/capture/picture_source.hpp"
#include "platform/recorder/video_encoders.hpp"

// The file of a recording: H.264 and AAC in pieces of two seconds, each of which plays whatever becomes of the next.
namespace tarnivel::recorder {

struct SinkSettings {
    std::filesystem::path file;
    std::uint32_t width = 0, height = 0;  // even
    std::uint32_t fps = 0;
    std::uint32_t bitrate_bps = 0;
    bool audio = false;
    std::string encoder{video_encoders::x264};
    EncoderTuning tuning = EncoderTuning::tuned;
};

inline constexpr int audio_rate = 48'000, audio_channels = 2;

// Times are counted from the first picture, in units of 100 ns. Pictures come from one thread and sound from another.
class Mp4Sink {
public:
    static Result<std::unique_ptr<Mp4Sink>> create(const SinkSettings& settings);
    virtual ~Mp4Sink() = default;  // unless it was finalized, the file just ends

    virtual const std::string& encoder_name() const = 0;
    virtual bool has_audio_stream() const = 0;

    // Encoding takes its time on a thread of its own. When that is too far behind, a picture is better dropped than
    // waited for.
    virtual bool can_accept_video_frame() const = 0;
    virtual Result<bool> write_video_frame(const DisplayPicture& picture, std::int64_t time) = 0;  // false: dropped
    virtual Result<> write_audio_samples(std::span<const std::int16_t> samples, std::int64_t time) = 0;

    virtual Result<> finalize() = 0;  // waits until everything is in the file; nothing is written afterwards
};

}
