#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the minimap has told of the plates of towers in this match
struct TurretPlateTracker {};

// The snapshot with all plates that were seen to fall, as "_tarnivel_plate_events_v1"; nothing when there were none.
std::optional<Json> track_turret_plates(TurretPlateTracker& tracker, const Json& snapshot, const Json& observation,
                                        std::string_view capture_key, std::uint64_t now_ms);

}
