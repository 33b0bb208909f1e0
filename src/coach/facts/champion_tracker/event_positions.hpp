#pragma once
#include <span>
#include "coach/facts/champion_tracker/champion_tracker.hpp"

namespace tarnivel::coach {

// Who has just killed a great monster, a building or a champion stands where that was, unless he was seen at this
// moment. The slots are those of the moment before.
void add_event_positions(ChampionTrackerState& state, const TrackedMatch& match, std::span<const ChampionSlot> previous,
                         const Json& calibration, std::vector<TrackedChampionEstimate>& candidates);

}
