#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"
#include "services/recording/research/record_index.hpp"

// Which stretches of a match its recordings cover. All lists are of {"start_ms", "end_ms"}, covered ones with a
// "segment".
namespace tarnivel::recording {

struct TimeWindow {
    std::uint64_t start_ms = 0, end_ms = 0;
};

// Between two samples that follow each other so closely the state is known, so what lies between others is missing.
inline constexpr std::uint64_t longest_step_ms = 6000;
struct SampledCoverage {
    Json covered = Json::array(), missing = Json::array();
};
SampledCoverage sampled_state_coverage(std::span<const IndexedRecord> entries, const TimeWindow& window);

// Where events happened: none say that between them there was nothing.
Json event_coverage(std::span<const IndexedRecord> entries_in_window);

}
