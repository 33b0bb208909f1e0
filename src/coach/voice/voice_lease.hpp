#pragma once
#include "base/core/result.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// Only one line speaks at a time. A window claims the voice for a line, renews it while the line plays, and releases
// it: `op` is "claim", "renew" or "release". Refusals are answers: {granted: false, reason}.
Result<Json> run_voice_lease(const VoiceCall& call);

// How long a window that has fallen silent keeps the voice
inline constexpr std::uint64_t voice_lease_ms = 2500;
// A window that was closed speaks no more.
void forget_closed_window(const VoiceWindows& windows);

}
