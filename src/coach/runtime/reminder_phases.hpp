#pragma once
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"
#include "services/bridge/live_game_session.hpp"

namespace tarnivel::coach {

// The client may still speak of the draft when the match has begun.
GamePhase session_effective_phase(const bridge::LiveGameSessionView& session, GamePhase phase);

// Every tick, outside a match too: some reminders belong to a phase of the League client.
void handle_reminder_phase_change(const CoachServices& services, GuardedLiveState& live, GamePhase phase);

}
