#include "platform/speech/speech_recognizer.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "support/speech_model.hpp"

namespace tarnivel {
namespace {

using test::tone;
const std::filesystem::path& model = test::speech_model_folder();

TEST(SpeechRecognizer, ReadsWhatIsSaid) {
    const auto recognizer = load_funasr_recognizer(model, "Ahri,Flash");
    ASSERT_TRUE(recognizer) << recognizer.error().text();
    EXPECT_EQ((*recognizer)->read(tone(test::low_tone)).value(), "对面中单没闪");
    EXPECT_EQ((*recognizer)->read(tone(test::high_tone)).value(), "enemy mid no flash");
    for (const char* language : {"en", ""}) {
        const auto english = load_whisper_recognizer(model, language);
        ASSERT_TRUE(english) << english.error().text();
        EXPECT_EQ((*english)->read(tone(test::high_tone)).value(), "Enemy mid has no Flash.");
    }
}

TEST(SpeechRecognizer, OutlivesWhatTheEngineCantRead) {
    const test::TemporaryFolder folder;
    const auto broken = folder.path() / "model";
    std::filesystem::copy(model, broken, std::filesystem::copy_options::recursive);
    const auto change = [&](const char* file, std::string_view from, std::string_view to) {
        std::string content = read_file(model / file).value();
        replace_file(broken / file, content.replace(content.find(from), from.size(), to)).value();
    };
    // What the encoder gives is wider than what the language model takes. The engine finds out while it reads, and
    // throws across the border of its library.
    change("encoder_adaptor.int8.onnx", std::string_view("\x0a\x01\0\0\0\0\0\0", 8),
           std::string_view("\x0b\x01\0\0\0\0\0\0", 8));
    const auto recognizer = load_funasr_recognizer(broken, "");
    ASSERT_TRUE(recognizer);
    EXPECT_FALSE((*recognizer)->read(tone(test::low_tone)));

    change("embedding.int8.onnx", "OneHot", "OneHut");
    EXPECT_FALSE(load_funasr_recognizer(broken, ""));
    EXPECT_FALSE(load_whisper_recognizer(folder.path(), "en")) << "there is none";
}

}
}
