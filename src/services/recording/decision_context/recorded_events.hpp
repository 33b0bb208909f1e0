#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// What the game had told of that happened within a time, as a recorded sample kept it. Names no player.
Json recorded_events(const Json& sample, std::int64_t start_ms, std::int64_t end_ms, std::size_t most);

// Of these, the great monsters and buildings that fell shortly before the sample, and which side took each: "team" or
// "opponent"
Json recently_taken(const Json& sample, std::int64_t time_ms);

std::optional<std::int64_t> ms_of_seconds(const Json& value);

}
