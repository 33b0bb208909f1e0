#pragma once
#include <functional>
#include <span>
#include "platform/recorder/messages.hpp"
#include "platform/recorder/preflight_cache.hpp"

// Some encoders write videos with wrong colours. So before a match is recorded, a few pictures go the way that all will
// go, and the file is looked at as a player would.
namespace tarnivel::recorder {

// The first encoder whose video is clean, with the settings that it needs for that. A video that had to be mended
// counts only when the same encoder can't do better. Fails with "video_preflight_failed:" and each failure in turn.
using EncoderTrial = std::function<Result<EncoderChoice>(std::string_view encoder, EncoderTuning tuning)>;
Result<EncoderChoice> choose_encoder(std::span<const std::string_view> encoders, const EncoderTrial& trial);

// The host's own question. Its result tells of failures too.
ProbeResult run_probe_command(const ProbeRequest& request);

struct ReadySink {
    std::unique_ptr<Mp4Sink> sink;
    std::optional<PreflightCache> cache;  // what to forget when the encoder fails after all
};
// A file to record into, by the encoder that was found before or is found now
Result<ReadySink> run_cached_preflight(const SinkSettings& settings);

// Whether a video shows the trial's three bands in their colours
bool check_probe_colours(const std::filesystem::path& file, std::uint32_t width, std::uint32_t height);

}
