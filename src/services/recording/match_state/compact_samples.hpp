#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::recording {

struct SampleLimits {
    std::uint64_t records = 0;  // how many there were before
    std::size_t most_samples = 0;
    std::size_t most_bytes = 0;
    std::string_view reason;  // told when bytes were what was wanting
};
// Samples as changes against the one before ("match_state_samples_v2"), fewer of them until they fit: first every other
// one, then every third, always with the ends of unbroken stretches; at last some from the middle. What doesn't fit
// even then comes back without samples, and may still be too large.
Json project_match_state_samples(Json block, SampleLimits limits);

// Of a whole review
std::size_t postgame_payload_byte_budget();

}
