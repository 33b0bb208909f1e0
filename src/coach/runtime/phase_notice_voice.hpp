#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// Reminders that belong to a phase of the League client are spoken by the main window, between matches too.
namespace tarnivel::coach {

// Those that may be spoken now
Json phase_notices_for_voice(const CoachServices& services, const GuardedLiveState& live);

// The last question before one is spoken; only a renewal may ask for one that was heard.
bool phase_notice_may_speak(const CoachServices& services, const GuardedLiveState& live, const Json& notice,
                            bool is_renewal);

}
