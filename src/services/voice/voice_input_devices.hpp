#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "platform/system/microphones.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

// Where sound comes from: the sound server, or what a test makes up.
struct SoundSource {
    std::function<Result<MicrophoneList>()> list = list_microphones;
    std::function<Result<std::unique_ptr<MicrophoneRecording>>(const std::string& id, MicrophoneListener listener)>
        record = record_microphone;
};

inline std::string no_microphone() { return voice_text("no_microphone"); }

// Stands for the system's default microphone, whichever that is at the time.
inline constexpr std::string_view default_device_key = "system_default";
std::string normalize_device_key(std::string_view key);

struct VoiceInputDevice {
    std::string key;  // by which pages and settings name it
    std::string label;
    std::string id;
    bool cancels_echo = false;
};

// The microphones at this moment, the default one first
struct VoiceInputDevices {
    std::vector<VoiceInputDevice> devices;
    std::string default_key;  // empty: the system has none
    std::string fingerprint;  // another one when a device has come or gone, or the default has changed
    std::string error;        // for the user

    Json to_json() const;
    Result<> check_available() const;  // fails with a text for the user
};
VoiceInputDevices read_voice_input_devices(const SoundSource& source);

struct CaptureTarget {
    VoiceInputDevice device;
    std::string fingerprint;     // of the devices among which it was chosen
    bool fallback_used = false;  // the one that was asked for isn't there
};
Result<CaptureTarget> resolve_capture_target(const SoundSource& source, std::string_view key);

struct VoiceInputStream {
    CaptureTarget target;
    std::unique_ptr<MicrophoneRecording> recording;
};
// Fails with a text for the user.
Result<VoiceInputStream> open_voice_input_stream(const SoundSource& source, std::string_view key,
                                                 MicrophoneListener listener);

// What a caller names a turn or a session by: trimmed, and not too long. Empty where he gave none.
std::string voice_id(std::string_view given);

}
