#pragma once
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/speech/speech_detector.hpp"
#include "services/voice/captured_speech.hpp"
#include "services/voice/voice_input_devices.hpp"

namespace tarnivel::voice {

struct SpeechSegment {
    std::string session_id;
    std::string segment_id;
    CapturedSpeech speech;
    std::uint64_t ended_at_ms = 0;  // Unix time
    TimePoint ready_at;
};

// Listens without a key: whatever is said waits here until it is taken. There is one session at a time, named by the
// caller, and a new one replaces it. Failures are texts for the user.
class AutoListen {
public:
    struct Parts {
        const SoundSource& source;  // outlives it, as the clock does
        Clock& clock;
        std::function<Result<>()> check_model;
        std::function<Result<std::unique_ptr<SpeechDetector>>()> make_detector;
    };
    explicit AutoListen(Parts parts);
    ~AutoListen();

    Result<Json> start_voice_activity_session(std::string_view session_id, std::string_view device_key);
    Json stop_voice_activity(std::string_view session_id = {});  // empty: whichever there is. The status afterwards
    Json voice_activity_status() const;

    // Also where a session that has lost its microphone finds another one.
    Result<std::optional<SpeechSegment>> take_voice_activity_segment(std::string_view session_id);

    // Whether somebody has begun to speak since the last question. Never true where the microphone hears the machine's
    // own voice as well.
    bool take_voice_activity_speech_start(std::string_view session_id);

private:
    struct Heard;
    class Capture;
    struct Session;

    Result<std::unique_ptr<Capture>> open(Session& session) const;
    void keep_microphone(Session& session) const;
    Json status_of(const Session* session) const;

    const Parts parts_;
    Guarded<std::unique_ptr<Session>> session_;
};

}
