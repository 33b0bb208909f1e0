#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// What tips and statuses have in common just before and after they are shown
namespace tarnivel::coach {

// Says in the card whether and how it is spoken.
void attach_guidance_speech(const CoachServices& services, const GuardedLiveState& live, Json& card);

// Keeps the note of what was shown for the backend, the recording and the coach itself.
void record_coach_note_display(const CoachServices& services, GuardedLiveState& live, const Json& shown,
                               std::string_view trigger);

}
