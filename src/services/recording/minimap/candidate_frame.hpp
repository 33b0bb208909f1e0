#pragma once
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Whether this is a frame of what the sidecar took for icons on the minimap, whole and of the time since then
bool check_minimap_candidate_frame(const Json& frame, std::uint64_t earliest_ms, std::uint64_t now_ms);

}
