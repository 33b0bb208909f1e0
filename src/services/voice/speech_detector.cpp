/*
 * Answers each request for a detector with what missing returns, whatever the path.
 */
#include "services/voice/speech_detector.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::voice {

Result<std::unique_ptr<SpeechDetector>> make_speech_detector(const std::filesystem::path&) {
    return missing<"voice: finding speech in sound">();
}

}
