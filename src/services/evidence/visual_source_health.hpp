#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::evidence {

// How well one source of what is seen on the screen works, without what it sees
struct VisualSourceHealth {
    std::string_view source, source_status;  // the source's own word for its state
    std::string_view status, reason;         // "ready", "degraded" or "unavailable", and why
    std::optional<std::uint64_t> observed_at_ms;
    std::uint64_t generated_at_ms = 0;
    bool source_available = false, quality_accepted = false, usable = false;
};
Json visual_evidence_source_health(const VisualSourceHealth& health);  // "tarnivel_visual_evidence_source_health_v1"

}
