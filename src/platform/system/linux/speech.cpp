#include "platform/system/speech.hpp"
#include <espeak-ng/speak_lib.h>
#include <re2/re2.h>
#include <mutex>
#include "base/core/sound_files.hpp"

namespace tarnivel {

namespace {

constexpr int words_per_minute = 185;

std::mutex one_at_a_time;  // the synthesiser has one state for the whole process

int sample_rate = 0;  // once it has begun

void begin_once() {
    if (sample_rate > 0) return;
    sample_rate = espeak_Initialize(AUDIO_OUTPUT_RETRIEVAL, 0, nullptr, espeakINITIALIZE_DONT_EXIT);
}

// Chosen so that they are told apart at once, in both languages: two are women's voices and two men's, each pair a
// third of an octave apart or more.
struct Variant {
    std::string_view name;
    int pitch;
};
Variant variant_of(Speaker speaker) {
    switch (speaker) {
        case Speaker::warm:
            return {"f2", 50};
        case Speaker::bright:
            return {"linda", 60};
        case Speaker::steady:
            return {"m3", 80};
        case Speaker::deep:
            return {"Gene", 40};
    }
    return {};
}

bool choose_voice(bool chinese, Speaker speaker) {
    const auto [name, pitch] = variant_of(speaker);
    // The usual Mandarin voice reads the tones out as numbers.
    const std::string voice = fmt::format("{}+{}", chinese ? "cmn-latn-pinyin" : "en-us", name);
    return espeak_SetVoiceByName(voice.c_str()) == EE_OK && espeak_SetParameter(espeakPITCH, pitch, 0) == EE_OK;
}

// In Chinese it takes AD, AP and ADC for words.
std::string spelled_out(std::string text) {
    static const re2::RE2 abbreviation(R"(\bA([DP])(C?)\b)");
    re2::RE2::GlobalReplace(&text, abbreviation, R"(A \1 \2)");
    return text;
}

using Samples = std::vector<std::int16_t>;

int take_samples(short* samples, int count, espeak_EVENT* event) {
    if (samples) {
        auto& all = *static_cast<Samples*>(event->user_data);
        all.insert(all.end(), samples, samples + count);
    }
    return 0;
}

}

Result<std::string> speech_to_wav(std::string_view text, std::string_view locale, Speaker speaker) {
    const std::lock_guard lock(one_at_a_time);
    begin_once();
    const bool chinese = locale.starts_with("zh");
    if (sample_rate <= 0 || !choose_voice(chinese, speaker)) return fail("no_voice");
    espeak_SetParameter(espeakRATE, words_per_minute, 0);
    espeak_SetSynthCallback(take_samples);
    const std::string whole = chinese ? spelled_out(std::string(text)) : std::string(text);
    Samples samples;
    // The next line may follow at once: each ends with a breath.
    constexpr unsigned int options = espeakCHARS_UTF8 | espeakENDPAUSE;
    if (espeak_Synth(whole.c_str(), whole.size() + 1, 0, POS_CHARACTER, 0, options, nullptr, &samples) != EE_OK)
        return fail("no_voice");
    espeak_Synchronize();
    return mono_wav(samples, static_cast<std::uint32_t>(sample_rate));
}

void forget_voices() {
    const std::lock_guard lock(one_at_a_time);
    if (std::exchange(sample_rate, 0) > 0) espeak_Terminate();
}

}
