#pragma once
#include "base/core/result.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// What the windows report while a line plays. A start counts only for the line that holds the voice: it charges the
// budget and settles the reminder that the line came from.
Result<Json> take_voice_receipt(const VoiceCall& call);
Result<Json> take_reminder_sound_receipt(const VoiceCall& call);
Result<Json> take_pause_report(const VoiceCall& call);

// Whether a line that can't be spoken may be shown as text instead
Result<Json> check_text_fallback(const VoiceCall& call);

// How long the answers to the player's questions take, and why some fail
Result<Json> take_live_question_report(const VoiceCall& call);
Result<Json> take_live_question_attempt(const VoiceCall& call);

}
