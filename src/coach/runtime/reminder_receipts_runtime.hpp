#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// What becomes of a reminder after it has fired: the windows report its line and its sound. The engine settles the fire
// by it, the session counts it, and the recording of the match keeps it.
namespace tarnivel::coach {

void start_reminder_session(const CoachServices& services, GuardedLiveState& live, const Json& card,
                            const Json& receipt, std::string_view window);
void report_reminder_playback_phase(const CoachServices& services, GuardedLiveState& live, const Json& receipt,
                                    std::string_view window);
void emit_reminder_sound(const CoachServices& services, const GuardedLiveState& live, const Json& report);

}
