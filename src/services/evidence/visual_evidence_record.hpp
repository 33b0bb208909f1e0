#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::evidence {

// One reading of the sidecar, as it is handed on
struct VisualEvidenceInput {
    Json observation;                           // null when there is none
    Json lane_pressure, lane_pressure_rolling;  // null when nobody can tell
    std::string_view source_status;             // the source's own word for its state
    std::string_view status, reason;            // "ready", "degraded" or "unavailable", and why
    std::string_view source_frame_id;
    std::optional<double> source_game_time_sec;
    std::optional<std::uint64_t> observed_at_ms, captured_at_ms;
    std::uint64_t generated_at_ms = 0;
    bool source_available = false;
};

// "tarnivel_visual_evidence_v1": what was seen, whether it can be used, and what for. It never holds pictures. Of a
// reading that isn't ready it says only why.
Json build_visual_evidence_record(VisualEvidenceInput input);

}
