#pragma once
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/status/status_outcome.hpp"

// Every tick of the status stage ends here: the jungler's current call is issued, kept or dropped, its light is set,
// and what follows a gank is noted.
namespace tarnivel::coach {

// The tick's role is the user's. The status is null when there is none to call for.
void run_jungle_call_tick(CoachLiveState& state, const TickView& tick, const Json& status, const Json& visual_evidence,
                          bool reminder_lights_enabled, StatusOutcome& outcome);

// For the light; null without a call that holds in this match.
Json reminder_light_from_jungle_call(const JungleCallState& state, std::string_view game_key, std::uint64_t now_ms);

}
