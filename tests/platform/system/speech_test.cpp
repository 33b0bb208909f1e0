#include "platform/system/speech.hpp"
#include <gtest/gtest.h>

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

TEST(Speech, SpellsWhatPlayersAbbreviate) {
    auto length = [](const char* line) { return speech_to_wav(line, "zh-CN").value().size(); };
    constexpr std::size_t a_syllable = 4000;
    for (const auto& [letters, word] : {std::pair("对面AD回来了。", "对面ad回来了。"), std::pair("ADC", "adc")})
        EXPECT_GT(length(letters), length(word) + a_syllable) << letters;
}

}
}
