#pragma once
#include "base/core/result.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// Lets the player hear a voice before he chooses it. `action` is "request", which answers with a sentence and a token,
// and then "claim", "renew" and "release" as for the coach's own lines, which go first.
Result<Json> run_voice_sample_operation(const VoiceCall& call);

}
