#pragma once
#include <cstdint>
#include <optional>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// How well the tasks of a phase were done is told, and kept for the player's history.
namespace tarnivel::coach {

// Once the laning phase is over: its last state is rated, unless that has been done or nobody saw it.
void rate_early_phase(const CoachServices& services, GuardedLiveState& live);

// Also for late readers, who find the last rating in the shared state.
void keep_phase_rating(const CoachServices& services, std::optional<std::int64_t> game_id, const Json& quest_state,
                       const Json& rating);

}
