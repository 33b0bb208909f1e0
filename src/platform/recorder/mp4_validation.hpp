#pragma once
#include <cstdint>
#include <filesystem>
#include "base/core/result.hpp"

// Whether a finished recording plays, how long it is, and how much of it is whole. A worker that was killed leaves the
// last part of its file incomplete, and its header says nothing of the length.
namespace tarnivel::recorder {

struct PlaybackMp4Summary {
    double duration_seconds = 0;
    std::uint64_t valid_length = 0;  // bytes that form a complete file
    std::uint32_t video_sample_count = 0;
    std::uint32_t audio_sample_count = 0;
    bool fragmented = false;
    bool has_audio_samples = false;
    bool needs_truncation = false;
};

// Only reads. Failures begin with "playback_video_validation_failed:".
Result<PlaybackMp4Summary> validate_playback_mp4(const std::filesystem::path& file);

// Cuts off what is incomplete, and adds what players need to know the length and to jump: lengths in the header and an
// index at the end. Nobody else may write the file.
Result<PlaybackMp4Summary> validate_and_repair_playback_mp4(const std::filesystem::path& file);

}
