/*
 * Checks what a page asks for and sends before a recogniser gets to see it. read_captured_speech
 * goes from cheap tests to dear ones: length of the text, decoding, format, number of samples and
 * finally loudness. What passes is mono 16-bit sound at the microphone's rate, as floats from
 * about -1 to 1.
 */
#include "services/voice/transcription.hpp"
#include <algorithm>
#include <cstring>
#include <numeric>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/sound_files.hpp"
#include "base/core/text.hpp"
#include "platform/system/microphones.hpp"
#include "services/voice/voice_texts.hpp"

namespace tarnivel::voice {

namespace {

bool is_audible(const std::vector<float>& samples) {
    constexpr double silence = 0.000000001;
    const double energy = std::inner_product(samples.begin(), samples.end(), samples.begin(), 0.0);
    // The mean of the squares is compared, so length doesn't matter. The 0.0 above makes the sum a
    // double, and no samples count as silence before the division.
    return !samples.empty() && energy / static_cast<double>(samples.size()) > silence;
}

}

Result<std::string> speech_language(const Json& asked) {
    if (asked.is_null()) return "auto";
    if (!one_of(asked, {"auto", "zh", "en"})) return fail(voice_text("language_unknown"));
    return std::string(text_of(asked));
}

Result<std::vector<float>> read_captured_speech(std::string_view audio_base64) {
    constexpr std::size_t longest_text = 2'800'000, most_samples = 30 * microphone_sample_rate;
    constexpr float loudest = 32'767;
    // Refuses an overlong text before it costs a decoding; the exact limit of 30 seconds is tested
    // on the samples.
    if (audio_base64.size() > longest_text) return fail(voice_text("recording_too_long"));
    const auto bytes = from_base64(trim(audio_base64));
    const auto wav = bytes ? read_wav(*bytes) : fail("corrupt");
    if (!wav) return fail(voice_text("recording_unknown"));
    if (wav->encoding != WavFile::whole_numbers || wav->channels != 1 ||
        wav->samples_a_second != microphone_sample_rate || wav->sample_bits != 16)
        return fail(voice_text("recording_unsuitable"));
    // An odd number of bytes can't be 16-bit samples, and halving it would drop the last one
    // unnoticed.
    if (wav->is_cut || wav->samples.size() % 2 != 0) return fail(voice_text("recording_unreadable"));
    std::vector<std::int16_t> whole(wav->samples.size() / 2);
    if (whole.size() > most_samples) return fail(voice_text("recording_too_long"));
    // Copied because the bytes needn't be aligned for 16-bit numbers.
    if (!whole.empty()) std::memcpy(whole.data(), wav->samples.data(), wav->samples.size());
    std::vector<float> samples(whole.size());
    // Dividing by 32,767 makes the loudest positive sample exactly 1, and -32,768 comes out just
    // below -1.
    std::ranges::transform(whole, samples.begin(),
                           [](std::int16_t sample) { return static_cast<float>(sample) / loudest; });
    if (!is_audible(samples)) return fail(voice_text("nothing_heard"));
    return samples;
}

}
