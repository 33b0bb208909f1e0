#pragma once
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// Every line that the player says or types to the coach comes in here, and all that is asked about it later: it steers
// the lesson, changes reminders or tells of an enemy's Flash. What is none of these goes back to its window.
Result<Json> deliver_input_command(const VoiceCall& call);

// The lesson has done what it was told, or can't.
void complete_mainline_reader_command(const bridge::ServiceContext& context, const VoiceWindows& windows,
                                      std::string_view owner, std::uint64_t request_id, bool was_done);

}
