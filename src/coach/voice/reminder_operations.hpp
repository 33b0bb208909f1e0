#pragma once
#include "coach/voice/voice_call.hpp"

// How windows read and change the player's reminders. The main window may do everything; the overlay leaves rules with
// branches and lessons alone, and during a match also what lights up.
namespace tarnivel::coach {

Result<Json> read_edited_reminders(const VoiceCall& call);
Result<Json> save_edited_reminders(const VoiceCall& call);
Result<Json> run_reminder_library(const VoiceCall& call);

}
