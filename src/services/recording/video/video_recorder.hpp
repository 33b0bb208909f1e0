#pragma once
#include <memory>
#include "base/core/async.hpp"
#include "services/recording/video/playback_video.hpp"

// What recordings need of whoever makes videos of a game's window.
namespace tarnivel::recording {

struct VideoRequest {
    std::string session_id;
    std::filesystem::path file;  // of the finished video
    std::string quality;
    std::string window_handle;
    double game_time = 0;
    std::uint64_t started_at_ms = 0;  // when it was that game time
    bool audio = true;
};

// A picture of the game that the recorder wrote for a scene. Its file belongs to whoever took it.
struct SceneSnapshot {
    std::filesystem::path file;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::optional<std::uint64_t> monotonic_ms;
    std::uint64_t captured_at_ms = 0;
};

// What became of the picture that was asked for last
struct SceneAnswer {
    std::optional<SceneSnapshot> snapshot;     // given once
    std::optional<std::uint64_t> asked_at_ms;  // as long as it may still come
};

// A video that is being made. Each call may be made from any thread. One that goes away without having been stopped
// leaves what it has for publish_interrupted.
class RunningVideo {
public:
    virtual ~RunningVideo() = default;

    virtual PlaybackVideoState state() = 0;  // as of now
    virtual bool has_ended() = 0;            // by itself: it only waits for being stopped
    virtual void observe_game_time(double game_time, std::uint64_t request_started, std::uint64_t request_finished) = 0;

    // While another user or account is there. Promptly: nobody's identity can change while it waits. A video that can't
    // be paused fails and has ended.
    virtual Result<> pause() = 0;
    virtual Result<> resume() = 0;

    virtual void request_scene(const std::filesystem::path& file) = 0;  // does nothing while one may still come
    virtual SceneAnswer take_scene() = 0;

    // These end it and give the last state. Stopping may take many seconds; other calls don't wait for it.
    virtual PlaybackVideoState stop() = 0;
    virtual PlaybackVideoState abort(std::string_view reason) = 0;  // leaves no file
};

class VideoRecorder {
public:
    virtual ~VideoRecorder() = default;
    virtual Result<std::unique_ptr<RunningVideo>> start(const Scope& scope, const VideoRequest& request) = 0;
    // Makes of a killed program's partial video one that plays. False when nothing in it does; fails while somebody
    // still writes it.
    virtual Result<bool> publish_interrupted(const std::filesystem::path& partial,
                                             const std::filesystem::path& file) = 0;
};

}
