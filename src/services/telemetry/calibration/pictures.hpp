#pragma once
#include <cstdint>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "services/telemetry/consent/gates.hpp"

namespace tarnivel::telemetry {

// A picture of the minimap, and what is known of it
struct MinimapSnapshot {
    std::string png;
    Json metadata;
};

// What calibration has taken in one of the player's matches; nothing once he has switched it off. Fails with
// `storage_failed` for what can't be read.
Result<std::vector<MinimapSnapshot>> calibration_pictures_of_game(const settings::Settings& settings,
                                                                  const TelemetrySession& session,
                                                                  std::uint64_t game_id);

}
