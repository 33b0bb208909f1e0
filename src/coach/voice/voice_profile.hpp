#pragma once
#include <cstdint>
#include <string>
#include "base/core/result.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// Which voice the coach speaks with. The revision tells windows that another one has changed it meanwhile.
struct VoiceProfile {
    std::string voice_id = "viviro";
    std::uint64_t revision = 0;

    Json to_json() const;
};
bool is_profile_voice_id(std::string_view id);

// What is stored, or the default; a voice that there is no more becomes the default one.
Result<VoiceProfile> normalize_voice_profile(const Json& stored);

// `action` is "get" or "set".
Result<Json> run_voice_profile_operation(const VoiceCall& call);

}
