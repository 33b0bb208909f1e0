#pragma once
#include "coach/lanes/lane_opportunity.hpp"

// What a match is about once the lanes have ended: who is alive, who has a buff, and which great monster comes next.
namespace tarnivel::coach {

// Always has something to say, unless the game doesn't tell who is alive.
LaneOpportunity evaluate_map_play(const TickView& tick);

}
