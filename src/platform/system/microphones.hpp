#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel {

struct Microphone {
    std::string id;             // stays the same while the device does
    std::string name;           // as the user knows it; may be empty
    bool cancels_echo = false;  // what the machine itself plays isn't heard through it
    bool operator==(const Microphone&) const = default;
};

struct MicrophoneList {
    std::vector<Microphone> microphones;
    std::string default_id;  // empty: the system has none
};

// Asks the sound server anew each time. Fails with "no_sound_server" where none runs, and starts none.
Result<MicrophoneList> list_microphones();

// Samples of one channel, 16,000 a second, between -1 and 1
using SoundSamples = std::span<const float>;
inline constexpr std::uint32_t microphone_sample_rate = 16'000;

// Called on a thread of the recording's own, which must not wait for long.
struct MicrophoneListener {
    std::function<void(SoundSamples)> heard;
    std::function<void()> lost;  // once, when the device or the server goes away; nothing is heard after that
};

// A microphone that records. Letting go of it ends the recording, and then nobody is called any more.
class MicrophoneRecording {
public:
    virtual ~MicrophoneRecording() = default;
};

// Returns once the microphone is open. Fails with "no_sound_server", "microphone_unavailable" or `timed_out`.
Result<std::unique_ptr<MicrophoneRecording>> record_microphone(const std::string& id, MicrophoneListener listener);

}
