#pragma once
#include <memory>
#include "base/core/async.hpp"
#include "platform/tracker/window_info.hpp"
#include "services/recording/video/playback_video.hpp"

// What recordings need of whoever makes videos of a game's window.
namespace tarnivel::recording {

struct VideoRequest {
    std::string session_id;
    PlaybackVideoState planned;
    std::string window_handle;
    double game_time = 0;
    std::uint64_t started_at_ms = 0;
    bool audio = true;
};

// A picture of the game that the recorder wrote for a scene, or why it wrote none
struct SceneSnapshot {
    std::filesystem::path file;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::optional<std::uint64_t> monotonic_ms;
};

// A video that is being made. Each call may be made from any thread. One that goes away without having been stopped is
// thrown away with its file.
class RunningVideo {
public:
    virtual ~RunningVideo() = default;

    virtual PlaybackVideoState state() = 0;  // as of now
    virtual void observe_game_time(double game_time, std::uint64_t request_started, std::uint64_t request_finished) = 0;

    virtual Result<> pause() = 0;  // promptly: while it waits, no identity can change
    virtual Result<> resume() = 0;

    virtual Result<> request_scene(const std::filesystem::path& file) = 0;
    virtual std::optional<SceneSnapshot> take_scene() = 0;

    // These end it and give the last state; they may take many seconds.
    virtual PlaybackVideoState stop() = 0;
    virtual PlaybackVideoState finish_after_exit() = 0;  // the game's window closed because the match had ended
    virtual PlaybackVideoState abort(std::string_view reason) = 0;
};

class VideoRecorder {
public:
    virtual ~VideoRecorder() = default;
    virtual Result<std::unique_ptr<RunningVideo>> start(const Scope& scope, const VideoRequest& request) = 0;
    // Makes of a killed program's partial video one that plays. Fails while somebody still writes it.
    virtual Result<> publish_interrupted(const std::filesystem::path& partial, const std::filesystem::path& file) = 0;
};

}
