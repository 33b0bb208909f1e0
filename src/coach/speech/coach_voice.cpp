#include "coach/speech/coach_voice.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

VoiceInterrupts coach_voice_interrupt_snapshot() { return missing<"speech: interruptions", VoiceInterrupts>(); }

}
