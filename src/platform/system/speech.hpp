#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/result.hpp"

namespace tarnivel {

enum class Speaker : std::uint8_t { warm, bright, steady, deep };

// A text as sound, spoken in its language ("zh-CN", "en-US") by one of several voices: a WAV file. Takes a few
// milliseconds for a sentence. Fails with "no_voice" where the system has none.
Result<std::string> speech_to_wav(std::string_view text, std::string_view locale, Speaker speaker = Speaker::warm);

// The words and voices that it has loaded for that; the next line loads them again.
void forget_voices();

}
