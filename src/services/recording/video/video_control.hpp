#pragma once
#include <memory>
#include <mutex>
#include "services/recording/video/video_recorder.hpp"

namespace tarnivel::recording {

struct RecordingSession;

// The video of the recording that is under way, if it has one. There is one such object.
class VideoControl {
public:
    VideoControl();
    ~VideoControl();

    // Starts it, follows it or ends it, as game, window and disk allow. Its outcome is in the recording's `video`.
    void control_session_video(const Scope& scope, RecordingSession& session, const Json& snapshot);
    void observe_game_time(double game_time, std::uint64_t request_started, std::uint64_t request_finished);

    // At once, also while the video is being started or stopped elsewhere
    Result<> pause_for_identity();
    Result<> resume();

    // Nothing when there is no video to end.
    std::optional<PlaybackVideoState> stop(std::string_view session_id, bool match_ended);
};

}
