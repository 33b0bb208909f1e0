#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include "base/core/json.hpp"

// What a recording knew at a moment of its match
namespace tarnivel::recording {

std::uint64_t ms_between(std::int64_t a, std::int64_t b);
std::optional<std::int64_t> state_time_ms(const Json& sample);
const Json* nearest_recording_sample(std::span<const Json> samples, std::int64_t time_ms);  // of two the earlier

// The player himself, the others, the waves and what was seen, with how fresh all that is; or why there is nothing
Json build_recording_state(const Json* sample, std::int64_t time_ms);
// The same at the sample's own time, with the sample that was taken right before it
Json recording_state_in_sequence(std::span<const Json> samples, std::size_t place);

// Of the states that have something there: "available" for all, "partial" for some, else "unavailable". A list must
// have so many items.
std::string_view state_field_coverage(std::span<const Json> states, std::string_view key, std::size_t least_items = 0);

}
