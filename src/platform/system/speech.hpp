#pragma once
#include <string>
#include <string_view>
#include "base/core/result.hpp"

namespace tarnivel {

// A text as sound, in a voice of its language ("zh-CN", "en-US"): a WAV file. Takes a few milliseconds for a sentence.
// Fails with "no_voice" where the system has none.
Result<std::string> speech_to_wav(std::string_view text, std::string_view locale);

}
