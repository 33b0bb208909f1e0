#pragma once
#include "coach/voice/voice_control.hpp"

namespace tarnivel::coach {

// What windows ask of the live coach itself: the current state of what they otherwise hear as events.
void add_live_coach_operations(VoiceControl& control);

}
