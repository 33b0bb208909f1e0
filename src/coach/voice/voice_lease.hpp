#pragma once
#include "base/core/result.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// Only one line speaks at a time. A window claims the voice for a line, renews it while the line plays, and releases
// it: `op` is "claim", "renew" or "release". Refusals are answers: {granted: false, reason}.
Result<Json> run_voice_lease(const VoiceCall& call);

}
