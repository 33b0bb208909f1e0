#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/voice/captured_speech.hpp"
#include "services/voice/voice_input_devices.hpp"

namespace tarnivel::voice {

struct CaptureResult {
    std::string turn_id;
    CapturedSpeech speech;  // without sound when it was too short

    bool success() const { return !speech.audio_base64.empty(); }
    std::string_view reason() const { return success() ? "captured" : "recording_too_short"; }
    Json to_json() const;
};

// What the player says while he holds a key or a button: a turn is started under a name of the caller's, and completed
// or cancelled. There is one at a time, and a new one replaces it. Failures are texts for the user.
class CaptureTurns {
public:
    // Both outlive it.
    CaptureTurns(const SoundSource& source, TaskPool& tasks);
    ~CaptureTurns();

    Result<> start_voice_capture(std::string_view turn_id, std::string_view device_key);
    Result<CaptureResult> complete_voice_capture(std::string_view turn_id);
    bool cancel_voice_capture(std::string_view turn_id = {});  // empty: whichever there is. False where there is none

private:
    struct Turn;

    const SoundSource& source_;
    TaskPool& tasks_;
    Guarded<std::shared_ptr<Turn>> turn_;
};

}
