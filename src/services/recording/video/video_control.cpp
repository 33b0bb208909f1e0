#include "services/recording/video/video_control.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

VideoControl::VideoControl() = default;
VideoControl::~VideoControl() = default;
void VideoControl::control_session_video(const Scope&, RecordingSession&, const Json&) {
    missing<"recording: video">();
}
void VideoControl::observe_game_time(double, std::uint64_t, std::uint64_t) { missing<"recording: video">(); }
Result<> VideoControl::pause_for_identity() { return {}; }  // there is none that could show another player
Result<> VideoControl::resume() { return {}; }
std::optional<PlaybackVideoState> VideoControl::stop(std::string_view, bool) {
    return missing<"recording: video", std::optional<PlaybackVideoState>>();
}

}
