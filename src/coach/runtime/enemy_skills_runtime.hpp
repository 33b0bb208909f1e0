#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// What the overlay knows of the lane opponent's abilities
namespace tarnivel::coach {

void tell_enemy_skills(const CoachServices& services, GuardedLiveState& live, const TickView& tick);  // every tick

// For an overlay that has just begun: what was told last, while that is fresh and of the running match
Json enemy_skill_state(const CoachServices& services, const GuardedLiveState& live);

}
