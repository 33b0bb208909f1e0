#include "services/voice/transcription.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::voice {

Result<std::string> speech_language(const Json& asked) {
    if (asked.is_null()) return "auto";
    if (!one_of(asked, {"auto", "zh", "en"})) return fail("请选择中文或英文语音识别");
    return std::string(text_of(asked));
}

Json local_asr_status(std::string_view) { return missing<"voice: speech to text", Json>(); }

Result<Json> transcribe_local_speech(const Scope&, const SpeechToRead&) { return missing<"voice: speech to text">(); }

}
