#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include "platform/system/microphones.hpp"

namespace tarnivel {

// Turns speech into text. Used by one thread at a time, and takes seconds for what lasted seconds.
class SpeechRecognizer {
public:
    virtual ~SpeechRecognizer() = default;
    virtual Result<std::string> read(SoundSamples samples) = 0;  // empty where nothing was said
};

// Both take seconds to load, and fail when the model can't be. A damaged file may end the program: check it before.
using LoadedRecognizer = Result<std::unique_ptr<SpeechRecognizer>>;

// Chinese, and English words among it. The words to expect have commas between them.
LoadedRecognizer load_funasr_recognizer(const std::filesystem::path& folder, const std::string& words_to_expect);

// Without a language it finds out which one is spoken.
LoadedRecognizer load_whisper_recognizer(const std::filesystem::path& folder, const std::string& language);

}
