#pragma once
#include <cstdint>
#include <string>
#include "platform/system/microphones.hpp"

namespace tarnivel::voice {

// What was said, as it travels between the microphone, the pages and what turns it into text: a WAV file of one
// channel, 16,000 samples a second and 16 bits a sample, in Base64.
struct CapturedSpeech {
    std::string audio_base64;
    std::uint64_t duration_ms = 0;
};

CapturedSpeech captured_speech(SoundSamples samples);

}
