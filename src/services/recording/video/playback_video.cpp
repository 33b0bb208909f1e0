/*
 * Keeps the rules for a video's state and for reading its clock. A planned state says where the
 * video will lie, and the setters change it in place unless a finished outcome must stand. The
 * clock is written out as JSON, and is also used to turn a monotonic moment back into game time,
 * which works only between neighbouring anchors that a calibrated interval joins.
 */
#include "services/recording/video/playback_video.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/text.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/recording/video/video_quality.hpp"

namespace tarnivel::recording {

namespace {

Json anchor_json(const ClockAnchor& anchor) {
    return Json::object({{"capture_segment", anchor.capture_segment},
                         {"game_time_ms", anchor.game_time_ms},
                         {"media_time_sec", anchor.media_time_sec},
                         {"monotonic_ms", anchor.monotonic_ms},
                         {"uncertainty_ms", anchor.uncertainty_ms}});
}

Json interval_json(const CalibratedInterval& interval) {
    return Json::object({{"capture_segment", interval.capture_segment},
                         {"game_end_ms", interval.game_end_ms},
                         {"game_start_ms", interval.game_start_ms},
                         {"media_end_sec", interval.media_end_sec},
                         {"media_start_sec", interval.media_start_sec},
                         {"uncertainty_ms", interval.uncertainty_ms}});
}

template <class T>
Json list(const std::vector<T>& values, Json (*write)(const T&)) {
    Json::Items items;
    for (const T& value : values) items.push_back(write(value));
    return items;
}

// Exact comparison of the doubles works because an interval is made with the anchors' own values,
// copied and not computed again. It carries no monotonic times, so this match is how a pair of
// anchors finds its interval.
bool joins(const CalibratedInterval& interval, const ClockAnchor& from, const ClockAnchor& to) {
    return interval.game_start_ms == from.game_time_ms && interval.game_end_ms == to.game_time_ms &&
           interval.capture_segment == from.capture_segment && interval.capture_segment == to.capture_segment &&
           interval.media_start_sec == from.media_time_sec && interval.media_end_sec == to.media_time_sec;
}

}

// Recent frames, the current segment number and the highest game time are left out: they only
// serve while anchors are gathered.
Json visual_clock_record(const VideoClock& clock) {
    return Json::object({{"anchors", list(clock.anchors, anchor_json)},
                         {"clock_source", "live_client_with_qpc_wgc"},
                         {"coverage_intervals", list(clock.calibrated, interval_json)},
                         {"schema_version", "recording_visual_clock_v1"},
                         {"unknowns", clock.unknowns}});
}

std::optional<double> game_time_at_monotonic(const VideoClock& clock, std::uint64_t moment) {
    // Goes from the newest pair back, so a moment on an anchor shared by two joined pairs is
    // answered by the later one. With fewer than two anchors the body doesn't run.
    for (std::size_t i = clock.anchors.size(); i-- > 1;) {
        const ClockAnchor &from = clock.anchors[i - 1], &to = clock.anchors[i];
        // Equal times are passed over as they would divide by zero below, and a moment before the
        // pair would wrap when subtracted.
        if (moment < from.monotonic_ms || moment > to.monotonic_ms || from.monotonic_ms == to.monotonic_ms) continue;
        if (std::ranges::none_of(clock.calibrated, [&](const auto& interval) { return joins(interval, from, to); }))
            continue;
        // For anchors at 10,000 and 14,000 ms with game times 60,000 and 64,100, moment 11,000 has
        // a share of 0.25, which gives 61,025 ms, or 61.025 s.
        const double share =
            static_cast<double>(moment - from.monotonic_ms) / static_cast<double>(to.monotonic_ms - from.monotonic_ms);
        return std::lerp(static_cast<double>(from.game_time_ms), static_cast<double>(to.game_time_ms), share) / 1000;
    }
    // Moments in a gap or outside the anchors get no answer; nothing is extrapolated.
    return {};
}

PlaybackVideoState planned_playback_video(const std::filesystem::path& session_folder, std::string_view quality) {
    PlaybackVideoState video;
    video.path = session_folder / session_files::scenes / playback_file_name;
    video.quality = quality;
    video.fps = quality_fps(quality);
    return video;
}

// "waiting_for_window" is neither terminal nor active, so one test is not the opposite of the
// other.
bool is_video_status_terminal(std::string_view status) {
    return one_of(status, {"ready", "failed", "unsupported", "unavailable"});
}
bool is_video_status_active(std::string_view status) { return one_of(status, {"starting", "recording", "finalizing"}); }

// The status alone isn't enough: there must be a frame, and the file is looked at again on each
// call.
bool playback_video_ready(const PlaybackVideoState& video) {
    return video.status == "ready" && video.frame_count > 0 && is_usable_file(video.path);
}

void set_video_waiting_for_window(PlaybackVideoState& video, std::string_view reason) {
    if (is_video_status_terminal(video.status)) return;
    video.status = "waiting_for_window";
    video.reason = reason;
}

// Guards by what can be played, not by status: "failed" is overwritten, and so is "ready" when its
// file is gone, while set_video_waiting_for_window leaves both alone.
void set_video_unavailable(PlaybackVideoState& video, std::string_view reason, std::uint64_t now_ms) {
    if (playback_video_ready(video)) return;
    video.status = "unavailable";
    video.reason = reason;
    video.finished_at_ms = now_ms;
}

}
