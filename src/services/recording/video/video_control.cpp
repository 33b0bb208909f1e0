/*
 * Holds the current video behind a lock and passes pause, resume, stop and abort on to it. The
 * pointer is copied or taken out under the lock and the video is called only after letting go, so
 * a slow stop doesn't hold up a pause. is_suspended belongs to no single video, so one that is
 * installed during a pause is paused as well.
 */
#include "services/recording/video/video_control.hpp"

namespace tarnivel::recording {

PlaybackVideoState VideoControl::install(std::string_view session_id, std::shared_ptr<RunningVideo> video) {
    std::shared_ptr<RunningVideo> before;
    bool is_suspended = false;
    {
        const auto active = active_.lock();
        active->session_id = session_id;
        before = std::exchange(active->video, video);
        // Read under the same lock that puts the video in: a pause before that is seen here, and
        // one after it finds the new video.
        is_suspended = active->is_suspended;
    }
    if (is_suspended) static_cast<void>(video->pause());
    if (before) before->stop();
    return video->state();
}

std::optional<PlaybackVideoState> VideoControl::current(std::string_view session_id) {
    std::shared_ptr<RunningVideo> video;
    {
        const auto active = active_.lock();
        if (active->session_id == session_id) video = active->video;
    }
    if (!video) return {};
    // stop takes the video out, so later calls get nothing.
    return video->has_ended() ? stop(session_id) : video->state();
}

Result<> VideoControl::pause_for_identity() {
    std::shared_ptr<RunningVideo> video;
    {
        const auto active = active_.lock();
        active->is_suspended = true;
        video = active->video;
    }
    return video ? video->pause() : Result<>();
}

Result<> VideoControl::resume() {
    std::shared_ptr<RunningVideo> video;
    {
        const auto active = active_.lock();
        if (!active->is_suspended) return {};
        video = active->video;
    }
    if (video) TRY(video->resume());
    // Reached only when the video has resumed; after a failure the suspension stays, and resume
    // can be called again.
    active_.lock()->is_suspended = false;
    return {};
}

// Whoever ends a video takes it out first, so that nobody waits for that.
std::shared_ptr<RunningVideo> VideoControl::take(std::string_view session_id) {
    const auto active = active_.lock();
    return active->session_id == session_id ? std::exchange(active->video, nullptr) : nullptr;
}

std::optional<PlaybackVideoState> VideoControl::stop(std::string_view session_id) {
    const auto video = take(session_id);
    return video ? std::optional(video->stop()) : std::nullopt;
}

std::optional<PlaybackVideoState> VideoControl::abort(std::string_view session_id, std::string_view reason) {
    const auto video = take(session_id);
    return video ? std::optional(video->abort(reason)) : std::nullopt;
}

}
