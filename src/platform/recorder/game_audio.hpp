#pragma once
#include <atomic>
#include "base/core/async.hpp"
#include "platform/recorder/messages.hpp"
#include "platform/recorder/mp4_sink.hpp"

namespace tarnivel::recorder {

// Writes what the game plays into the recording, and nothing else that is heard. The sound keeps to the clock from the
// first picture on: what can't be heard, or falls into a pause, becomes silence. Its failures never end a recording.
class GameAudio {
public:
    // Returns once it is known whether the game can be heard.
    static std::unique_ptr<GameAudio> start(const StartRequest& request, Mp4Sink& sink);

    void begin() { begun_ = true; }  // the first picture is being recorded
    void pause() { paused_ = true; }
    void resume();
    void stop() { tasks_.stop_all(); }

    AudioCaptureBackend backend() const;
    std::optional<std::string> warning() const;
    std::uint64_t packets() const { return packets_; }
    bool was_captured() const { return captured_; }  // something of the game was heard

private:
    class Capture;
    GameAudio() = default;

    std::atomic<bool> begun_ = false, paused_ = false, captured_ = false;
    std::atomic<bool> wanted_ = false, open_ = false;
    std::atomic<TimePoint> resumed_at_{};
    std::atomic<std::uint64_t> packets_ = 0;
    Signal tried_;
    TaskPool tasks_;
};

}
