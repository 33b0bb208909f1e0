#include "platform/speech/speech_detector.hpp"
#include <gmock/gmock.h>
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(SpeechDetector, CutsSpeechWhereItPauses) {
    auto detector =
        make_speech_detector(test::source_folder() / "tests" / "platform" / "speech" / "loud_is_speech.onnx");
    ASSERT_TRUE(detector) << detector.error().text();
    SpeechDetector& ear = **detector;
    const auto hear = [&](float loudness, int windows) {
        const std::vector<float> sound(SpeechDetector::window, loudness);
        for (int i = 0; i < windows; ++i) ear.take(sound);
    };
    const auto windows_of_next = [&] {
        const auto said = ear.next_utterance();
        return said ? static_cast<double>(said->size()) / SpeechDetector::window : 0;
    };
    hear(0, 30);
    EXPECT_FALSE(ear.hears_speech());
    hear(0.5F, 50);
    EXPECT_TRUE(ear.hears_speech());
    EXPECT_EQ(windows_of_next(), 0) << "it isn't over";
    hear(0, 30);
    hear(0.5F, 20);
    ear.end();
    // With a little of the silence around them
    EXPECT_NEAR(windows_of_next(), 50, 5);
    EXPECT_NEAR(windows_of_next(), 20, 5);
    EXPECT_EQ(windows_of_next(), 0);
}

}
}
