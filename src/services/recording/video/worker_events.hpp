#pragma once
#include "platform/recorder/messages.hpp"
#include "services/recording/video/playback_video.hpp"

// What the recorder's worker tells of a video, and what that means for it.
namespace tarnivel::recording {

struct VideoAccount {
    PlaybackVideoState state;
    bool first_frame_seen = false;
    bool coverage_breaks = false;          // the next picture begins a stretch of its own
    std::optional<recorder::Stopped> end;  // what the worker said last, when it ended by itself
};

// Stills are whoever asked for them's: they change nothing here.
void apply_worker_event(VideoAccount& video, const recorder::WorkerEvent& event, std::uint64_t now_ms);

void interrupt_video(VideoAccount& video);  // what comes next doesn't continue what is there
void close_identity_pause(PlaybackVideoState& video, bool resumed, std::uint64_t now_ms);
void fail_video(PlaybackVideoState& video, std::string_view reason, std::uint64_t now_ms);

// The code by which a failure is known, whatever else the worker says of it
std::string normalize_recorder_error(std::string_view code, std::string_view detail);

}
