/*
 * Speaks short lines in both languages and judges the sound by its size and pitch, not by its
 * words. A longer line must give more bytes, and voices that were forgotten must come back
 * speaking as long as before. The last test estimates each speaker's pitch from the samples and
 * asks for a clear step from one to the next.
 */
#include "platform/system/speech.hpp"
#include <gtest/gtest.h>
#include <cstring>
#include <numeric>
#include <vector>

namespace tarnivel {
namespace {

TEST(Speech, SpeaksBothLanguages) {
    for (const auto& [locale, line, longer] :
         {std::tuple("en-US", "Ward.", "Ward the river now."), std::tuple("zh-CN", "做眼。", "现在去河道做眼。")}) {
        const std::string wav = speech_to_wav(line, locale).value();
        EXPECT_TRUE(wav.starts_with("RIFF")) << locale;
        EXPECT_GT(wav.size(), 10'000u) << locale << ": a tenth of a second at least";
        EXPECT_GT(speech_to_wav(longer, locale).value().size(), wav.size()) << locale;
    }
}

TEST(Speech, SpeaksAsBeforeWhenItsVoicesWereForgotten) {
    constexpr double a_hundredth_second = 441;
    for (const auto& [locale, line] : {std::pair("en-US", "Ward."), std::pair("zh-CN", "做眼。")}) {
        const std::string before = speech_to_wav(line, locale).value();
        forget_voices();
        forget_voices();
        const std::string after = speech_to_wav(line, locale).value();
        EXPECT_NEAR(double(after.size()), double(before.size()), a_hundredth_second) << locale;
    }
}

TEST(Speech, SpellsWhatPlayersAbbreviate) {
    auto length = [](const char* line) { return speech_to_wav(line, "zh-CN").value().size(); };
    constexpr std::size_t a_syllable = 4000;
    // Letters said one by one take longer than the same letters read as a word.
    for (const auto& [letters, word] : {std::pair("对面AD回来了。", "对面ad回来了。"), std::pair("ADC", "adc")})
        EXPECT_GT(length(letters), length(word) + a_syllable) << letters;
}

// How high a voice speaks, in hertz: at which distance the sound is most like itself, in the middle of all its
// parts
double pitch_of(const std::string& wav) {
    constexpr std::size_t header = 44;
    std::uint32_t rate = 0;
    // A WAV file has its sample rate at byte 24.
    std::memcpy(&rate, wav.data() + 24, sizeof rate);
    std::vector<std::int16_t> sound((wav.size() - header) / 2);
    std::memcpy(sound.data(), wav.data() + header, sound.size() * 2);
    const std::size_t part = rate / 25;
    std::vector<double> pitches;
    // Two parts must fit, because the sound is compared with itself up to a 60th of a second
    // later, which is less than one part, a 25th.
    for (auto at = sound.begin(); at + 2 * static_cast<std::ptrdiff_t>(part) < sound.end();
         at += static_cast<std::ptrdiff_t>(part)) {
        const auto likeness = [&](std::size_t distance) {
            return std::inner_product(at, at + static_cast<std::ptrdiff_t>(part),
                                      at + static_cast<std::ptrdiff_t>(distance), 0.0);
        };
        // At distance 0 this is the part's energy, so quiet parts are left out.
        if (likeness(0) < 4e5 * static_cast<double>(part)) continue;  // between words
        // Tries pitches from 400 Hz down to 60 Hz, at a rate of 22050 that is 55 to 366 samples.
        // Sound is nearly as like itself at twice its period, so a longer distance has to be 2
        // percent better, or the pitch could come out an octave too low.
        std::size_t best = rate / 400;
        for (std::size_t distance = best; distance < rate / 60; ++distance)
            if (likeness(distance) > 1.02 * likeness(best)) best = distance;
        pitches.push_back(static_cast<double>(rate) / static_cast<double>(best));
    }
    std::ranges::sort(pitches);
    return pitches[pitches.size() / 2];
}

TEST(Speech, EachVoiceIsToldFromTheOthers) {
    for (const auto& [locale, line] : {std::pair("en-US", "Ward the river now, the dragon comes in a minute."),
                                       std::pair("zh-CN", "现在去河道做眼，小龙还有一分钟刷新。")}) {
        // Low enough for the first voice to pass; each one after it must be over 15 percent higher
        // than the one before, say above 115 after 100.
        double lower = 1;
        for (const Speaker speaker : {Speaker::deep, Speaker::steady, Speaker::warm, Speaker::bright}) {
            const double pitch = pitch_of(speech_to_wav(line, locale, speaker).value());
            EXPECT_GT(pitch, 1.15 * lower) << locale << ", voice " << static_cast<int>(speaker);
            lower = pitch;
        }
    }
}

}
}
