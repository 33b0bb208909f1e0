#pragma once
#include "services/recording/video/playback_video.hpp"

// Gathers, while a match is recorded, what tells later which moment of it the video shows where.
namespace tarnivel::recording {

std::optional<std::uint64_t> qpc_100ns_to_ms(std::int64_t stamp);  // of the recorder's pictures; none before zero

void observe_capture_frame(VideoClock& clock, const CaptureFrame& frame);
void mark_capture_clock_unavailable(VideoClock& clock);  // until the next picture

// What the game said of its time, in seconds, and when it was asked.
void add_clock_anchor(VideoClock& clock, double game_time, std::uint64_t request_started,
                      std::uint64_t request_finished);

}
