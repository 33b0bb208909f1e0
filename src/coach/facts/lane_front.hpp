#pragma once
#include "base/game/map_geometry.hpp"
#include "coach/facts/lane_wave_reading.hpp"

namespace tarnivel::coach {

// Whether a player stands where the minions of a lane meet, and could push them: they must be seen, and not be on their
// way to the enemy already. The place is so many seconds old.
bool stands_at_wave(const Json& evidence, const LaneOfTeam& lane, const LaneWaveReading& reading, MapPoint at,
                    double age);

}
