#pragma once
#include "services/recording/video/video_recorder.hpp"

namespace tarnivel::recording {

// Has workers of our own program make the videos. Each start asks anew what the machine can do.
class GameVideoRecorder : public VideoRecorder {
public:
    Result<std::unique_ptr<RunningVideo>> start(const Scope& scope, const VideoRequest& request) override;
    Result<bool> publish_interrupted(const std::filesystem::path& partial, const std::filesystem::path& file) override;
};

}
