#pragma once
#include "coach/voice/voice_control.hpp"

namespace tarnivel::coach {

// How pages ask the coach, and tell what became of an answer
void add_question_operations(VoiceControl& control);

}
