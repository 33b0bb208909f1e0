#pragma once
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/video/worker_events.hpp"

// How what a worker wrote becomes a match's video. It writes beside it, so that a file of the video's name is whole.
namespace tarnivel::recording {

std::filesystem::path partial_playback_path(const std::filesystem::path& file);

// How the worker went, apart from what it said itself
struct WorkerEnd {
    std::optional<std::string> stop_error;  // it had to be killed
    bool is_clean = true;
};

// Gives the video its last state, and its file where there is one.
void settle_video(VideoAccount& video, const WorkerEnd& end, std::uint64_t now_ms);

// The same once more for a settled video whose match turned out to have ended normally: that the game's window had
// closed is no fault of it then.
void settle_after_exit(PlaybackVideoState& video);

// Makes the partial file playable and gives it the video's name. Never replaces a video.
Result<recorder::PlaybackMp4Summary> publish_playback_video(const std::filesystem::path& partial,
                                                            const std::filesystem::path& file);

}
