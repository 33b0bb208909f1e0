#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel::voice {

// The language that is spoken: "auto", "zh" or "en"; null is "auto". Others fail with a text for the user.
Result<std::string> speech_language(const Json& asked);

// The samples of captured speech that came from a page. Fails with a text for the user where it is no such recording,
// is longer than 30 seconds, or has no sound in it.
Result<std::vector<float>> read_captured_speech(std::string_view audio_base64);

}
