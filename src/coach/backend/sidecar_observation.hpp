#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// What the sidecar sees on the screen at this moment; its `availability` says whether that can be used. Null without
// one.
Json fetch_ostrel_observation(const CoachServices& services, std::string_view champion_key, const Json& client_context);

// The last picture as the sidecar told it; null when it is too old, and in smooth mode.
Json current_ostrel_frame(const CoachServices& services);

// Whether the sidecar can be used, and which run of it that is: `availability`, `sourceInstanceId`, `sourceGeneration`
Json ostrel_payload_block(const CoachServices& services);

}
