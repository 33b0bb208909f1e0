#pragma once
#include <string_view>
#include "services/sidecar/sidecar_core.hpp"

namespace tarnivel::sidecar {

// What the sidecar sees on the minimap of this game right now, for the calibration that the user has begun. The error
// is a code, such as "minimap_diagnostic_disabled".
Result<Json> minimap_diagnostic_status(const Scope& scope, SidecarCore& core, std::string_view game_id);

}
