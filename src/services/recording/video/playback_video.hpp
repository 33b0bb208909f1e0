#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What is known of a match's video while it is made, and of the clock that finds a moment of the match in it.
namespace tarnivel::recording {

// Media time is counted in seconds from the start of the file, monotonic time by the clock of live_client's snapshots.
struct CaptureFrame {
    double media_time_sec = 0;
    std::uint64_t monotonic_ms = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
};

struct ClockAnchor {
    std::uint64_t game_time_ms = 0;
    double media_time_sec = 0;
    std::uint64_t monotonic_ms = 0;
    std::uint64_t uncertainty_ms = 0;
    std::uint32_t capture_segment = 0;
};

// Between two anchors in a row, game and video went on together.
struct CalibratedInterval {
    std::uint64_t game_start_ms = 0;
    std::uint64_t game_end_ms = 0;
    double media_start_sec = 0;
    double media_end_sec = 0;
    std::uint64_t uncertainty_ms = 0;
    std::uint32_t capture_segment = 0;
};

struct VideoClock {
    std::vector<CaptureFrame> recent_frames;  // of the last moments; none while the game can't be seen
    std::vector<ClockAnchor> anchors;
    std::vector<CalibratedInterval> calibrated;
    std::vector<std::string> unknowns;  // why a stretch can't be found; each reason once
    std::uint64_t max_game_time_ms = 0;
    std::uint32_t capture_segment = 0;
};

// The clock as documents store it: "recording_visual_clock_v1"
Json visual_clock_record(const VideoClock& clock);
// In seconds; nothing where no interval covers the moment.
std::optional<double> game_time_at_monotonic(const VideoClock& clock, std::uint64_t monotonic_ms);

// An unbroken stretch of the video
struct CoverageInterval {
    double start_game_time = 0;
    double end_game_time = 0;
    double start_media_time = 0;
    double end_media_time = 0;
};

// While another user or account was there, nothing was recorded.
struct IdentityPause {
    std::uint64_t start_unix_ms = 0;
    std::optional<std::uint64_t> end_unix_ms;
    bool resumed = false;
};

struct FrameHealth {
    std::optional<std::uint64_t> first_invalid_at_ms;
    std::optional<std::uint64_t> last_invalid_at_ms;
    std::optional<std::uint64_t> last_recovered_at_ms;
    std::uint64_t invalid_frames = 0;
    std::uint64_t interruptions = 0;
    std::optional<std::uint32_t> invalid_width;
    std::optional<std::uint32_t> invalid_height;
    bool interrupted = false;
};

struct PlaybackVideoState {
    std::string status = "waiting_for_window";
    std::string reason = "waiting_for_game_window";
    std::filesystem::path path;  // of the finished file
    std::string quality = "balanced";
    std::string capture_backend = "unselected";
    std::string audio_backend = "disabled";
    std::string encoder_profile = "windows_media_foundation_h264_hardware_only_fmp4";
    std::optional<std::string> audio_warning;
    std::optional<std::string> fallback_reason;
    std::optional<std::string> failure_reason;
    std::optional<std::string> sha256;  // of the finished file
    std::optional<std::uint32_t> width;
    std::optional<std::uint32_t> height;
    std::optional<std::uint32_t> bitrate_bps;
    std::uint32_t fps = 20;
    std::uint64_t frame_count = 0;
    std::uint64_t dropped_frames = 0;
    bool audio = false;
    bool fragmented = true;
    bool interrupted = false;        // the picture was lost after frames had been kept
    bool ended_with_window = false;  // all is there until the game's window closed
    std::optional<std::uint64_t> started_at_ms;
    std::optional<std::uint64_t> finished_at_ms;
    std::optional<double> start_game_time;
    std::optional<double> end_game_time;
    std::vector<CoverageInterval> coverage;
    std::vector<IdentityPause> identity_pauses;
    FrameHealth health;
    VideoClock clock;
};

// Why a video ended before its match
namespace video_end {
inline constexpr std::string_view cut_off = "partial_source_interrupted", window_closed = "capture_closed_unexpectedly";
}

inline constexpr std::string_view playback_file_name = "full_match_playback.mp4";  // in the folder "scenes"
inline constexpr std::string_view partial_playback_file_name = "full_match_playback.partial.mp4";

// The quality decides how many pictures a second.
PlaybackVideoState planned_playback_video(const std::filesystem::path& session_folder, std::string_view quality);

bool is_video_status_terminal(std::string_view status);  // no video of this match will be started any more
bool is_video_status_active(std::string_view status);
bool playback_video_ready(const PlaybackVideoState& video);  // asks for the file too

void set_video_waiting_for_window(PlaybackVideoState& video, std::string_view reason);  // unless it's decided
void set_video_unavailable(PlaybackVideoState& video, std::string_view reason, std::uint64_t now_ms);

}
