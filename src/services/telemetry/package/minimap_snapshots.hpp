#pragma once
#include <span>
#include "services/telemetry/calibration/pictures.hpp"

namespace tarnivel::telemetry {

// Whether all of these are pictures of one recording, as they say, the first as the match began. Else
// "minimap_invalid".
Result<> check_minimap_snapshots(std::span<const MinimapSnapshot> snapshots, std::uint64_t recording_began_ms,
                                 std::uint64_t recording_ended_ms);

}
