#pragma once
#include "coach/runtime/coach_runtime.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// Lets the service read the sentence for which the talk about reminders gave out a `ticket`, and gives what it has
// read: the talk goes on with that. Fails with "reminder_parse_expired", and as services/backend does when there is no
// answer.
Result<Json> read_reminder_sentence(CoachRuntime& coach, const VoiceCall& call);

}
