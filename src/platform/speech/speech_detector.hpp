#pragma once
#include <cstddef>
#include <filesystem>
#include <memory>
#include <optional>
#include <vector>
#include "platform/system/microphones.hpp"

namespace tarnivel {

// Finds what is said in what a microphone hears. Used by one thread at a time.
class SpeechDetector {
public:
    static constexpr std::size_t window = 512;  // how many samples it takes at once

    virtual ~SpeechDetector() = default;
    virtual void take(SoundSamples samples) = 0;
    virtual void end() = 0;  // nothing more comes: what is being said counts as said
    virtual bool hears_speech() const = 0;
    virtual std::optional<std::vector<float>> next_utterance() = 0;  // the oldest one that is over
};

// Fails when the model can't be loaded.
Result<std::unique_ptr<SpeechDetector>> make_speech_detector(const std::filesystem::path& model);

}
