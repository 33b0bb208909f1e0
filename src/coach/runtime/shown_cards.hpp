#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// What tips and statuses have in common just before and after they are shown
namespace tarnivel::coach {

// Says in the card whether and how it is spoken.
void attach_guidance_speech(const CoachServices& services, const GuardedLiveState& live, Json& card);

// Keeps what was told, with its note, for the backend, the recording and the coach itself. The kind is "realtime_tip",
// "strategic_tip" or "status_signal".
void keep_coach_note(const CoachServices& services, GuardedLiveState& live, Json told, std::string_view trigger,
                     std::string_view kind);

}
