#pragma once
#include <filesystem>
#include <string_view>
#include "commands/postgame/clips/clip_window.hpp"

// The game tells little of what its recorder does, and writes the video where it likes. Before a clip counts, these
// make sure that it is what was asked for.
namespace tarnivel::commands {

struct ClipFormat {
    std::int64_t width = 1280, height = 720;
    double frames_per_second = 30;
    std::string_view codec = "webm";
};

// The recorder's clock, against the last time that was accepted. Fails with "replay_recording_time_out_of_range" or
// "replay_recording_time_regressed".
Result<> check_recording_time(double time, double last, const ClipWindow& window);
// A recorder that has ended may be back at zero, which is no place in the clip.
bool is_recording_time_reset(double time, const ClipWindow& window);

// What the recorder says that it writes. Fails with "replay_recording_format_mismatch", or
// "replay_recording_incomplete" when it hasn't reached the end.
Result<> check_recording(const Json& recorder, const ClipFormat& format, const ClipWindow& window, double reached);

// The video that the game has written into the clip's folder, where it said or anywhere in it. Fails with
// "replay_recording_output_missing", "replay_recording_output_outside_clip" or "replay_video_output_missing".
Result<std::filesystem::path> find_recorded_video(const std::filesystem::path& folder, std::string_view told_path);

}
