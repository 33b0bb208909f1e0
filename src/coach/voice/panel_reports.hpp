#pragma once
#include "base/core/result.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// How the main overlay's panels are used: for the log, in words that are known. What isn't is answered {accepted:
// false}.
Result<Json> quest_panel_interaction(const VoiceCall& call);
Result<Json> skill_panel_presentation(const VoiceCall& call);

}
