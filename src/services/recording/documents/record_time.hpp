#pragma once
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// When something was recorded, by the game's clock. What the coach decided says its time in milliseconds where all
// others say seconds. Nothing for a time that no match has.
std::optional<std::uint64_t> recorded_time_ms(const Json& record);

// As a JSON integer or in decimal digits, with a "+" at most
std::optional<std::uint64_t> u64_or_digits(const Json& value);

}
