#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// Where the minions of each lane meet, as far as the evidence shows it. Only usable evidence tells it by the screen,
// too.
Json wave_facts(const TickView& tick, const Json& evidence, bool is_usable);

}
