#pragma once
#include <memory>
#include "services/recording/video/video_recorder.hpp"

namespace tarnivel::recording {

// The video of the recording that is under way, if it has one. There is one such object.
class VideoControl {
public:
    // From here on it is that recording's. Another one's is stopped.
    PlaybackVideoState install(std::string_view session_id, std::shared_ptr<RunningVideo> video);

    // Nothing when that recording has none that runs. One that has ended by itself is stopped.
    std::optional<PlaybackVideoState> current(std::string_view session_id);
    std::shared_ptr<RunningVideo> running() const { return active_.lock()->video; }

    // At once, also while a video is being started or stopped
    Result<> pause_for_identity();
    Result<> resume();

    // Nothing when there is no video to end.
    std::optional<PlaybackVideoState> stop(std::string_view session_id);
    std::optional<PlaybackVideoState> abort(std::string_view session_id, std::string_view reason);

private:
    struct Active {
        std::string session_id;
        std::shared_ptr<RunningVideo> video;
        bool is_suspended = false;  // so is whatever is installed
    };
    std::shared_ptr<RunningVideo> take(std::string_view session_id);

    Guarded<Active> active_;
};

}
