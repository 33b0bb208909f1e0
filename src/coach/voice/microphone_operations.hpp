#pragma once
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// The page of the main overlay says whether it can record.
Result<Json> take_input_owner(const VoiceCall& call);

// Whether the page of the main overlay will want speech turned into text, and in which language. Loading that takes
// seconds, so it begins at once.
Result<Json> handle_input_prewarm(const VoiceCall& call);

// The key that is held to speak: which one it is, and whether it is held.
Result<Json> run_ptt_key_operation(const VoiceCall& call);
Result<Json> read_ptt_state(const VoiceCall& call);

}
