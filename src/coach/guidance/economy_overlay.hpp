#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// What every player's items are worth, for the economy overlay; null while prices or players aren't known.
Json build_economy_overlay(const CoachServices& services, const TickView& tick);

}
