#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::sidecar {

struct SeenFrame {
    const Json& observation;
    std::optional<std::uint64_t> captured_at_ms;
    std::uint64_t now_ms = 0;
};

// All that a frame shows of minions, heroes, teammates, camera and minimap in the form that the coach reads, with the
// teams of the line-up. Null for a degraded frame.
Json sidecar_map_evidence(const SeenFrame& frame, std::string_view self_champion, const Json& lineup);

}
