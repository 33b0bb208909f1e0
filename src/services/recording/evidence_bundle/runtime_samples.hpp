#pragma once
#include <cstddef>
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

// What the coach decided in a match, as the evidence bundle lists it
namespace tarnivel::recording {

// The place among the others names an event that has no id.
Json runtime_decision_sample(const Json& event, std::size_t position);

struct RuntimeSamples {
    Json::Items samples;
    bool is_fallback = false;  // nothing was logged, so the recording's own samples stand in
};
RuntimeSamples runtime_samples(std::span<const Json> events, const Json& fallback_summary);

std::uint64_t sample_time_ms(const Json& sample);
std::string_view evidence_id_of(const Json& sample);  // empty when there is none

}
