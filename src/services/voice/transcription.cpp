#include "services/voice/transcription.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::voice {

Result<std::string> speech_language(const Json& asked) {
    if (asked.is_null()) return "auto";
    if (!one_of(asked, {"auto", "zh", "en"})) return fail("请选择中文或英文语音识别");
    return std::string(text_of(asked));
}

Result<Json> local_asr_status(std::string_view) { return missing<"voice: speech to text">(); }

Result<> check_local_speech(std::string_view language) {
    const auto status = local_asr_status(language);
    if (!status || (*status)["available"].as_bool() != true) return fail("请先准备本地语音组件");
    return {};
}

Result<Json> transcribe_local_speech(const Scope&, const SpeechToRead&) { return missing<"voice: speech to text">(); }

}
