#pragma once
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "services/voice/captured_speech.hpp"

namespace tarnivel::voice {

// The language that is spoken: "auto", "zh" or "en"; null is "auto". Others fail with a text for the user.
Result<std::string> speech_language(const Json& asked);

// Whether speech can be turned into text on this machine, and what is missing for it: {schemaVersion, state, available,
// canInstall, modelName, downloadedBytes, totalBytes, message}
Result<Json> local_asr_status(std::string_view language);
Result<> check_local_speech(std::string_view language);  // fails with a text for the user

struct SpeechToRead {
    CapturedSpeech speech;
    std::string words_to_expect;
    std::string language;
};

// {schemaVersion, text, language, durationMs, provider, latency}; failures are texts for the user. Takes seconds.
Result<Json> transcribe_local_speech(const Scope& scope, const SpeechToRead& request);

}
