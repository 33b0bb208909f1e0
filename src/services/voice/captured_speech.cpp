/*
 * Turns samples from the microphone into a Base64 WAV file and its length in milliseconds.
 */
#include "services/voice/captured_speech.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/sound_files.hpp"

namespace tarnivel::voice {

CapturedSpeech captured_speech(SoundSamples samples) {
    constexpr float loudest = 32'767;
    std::vector<std::int16_t> whole(samples.size());
    std::ranges::transform(samples, whole.begin(), [](float sample) {
        // Without the clamp a sample of 1.5 would become 49,150, more than 16 bits hold.
        return static_cast<std::int16_t>(std::clamp(sample, -1.0F, 1.0F) * loudest);
    });
    return {.audio_base64 = to_base64(mono_wav(whole, microphone_sample_rate)),
            .duration_ms = samples.size() * 1000 / microphone_sample_rate};
}

}
