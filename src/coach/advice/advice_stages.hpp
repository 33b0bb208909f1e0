#pragma once
#include <string_view>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"

// The stages of a tick that ask the backend for advice
namespace tarnivel::coach {

void run_teamfight_profile_stage(const CoachServices& services, const TickView& tick);

}
