#pragma once
#include <chrono>
#include <cstdint>
#include "base/core/clock.hpp"

namespace tarnivel {

// Milliseconds of the clock that never jumps, for records that are compared with each other.
inline std::uint64_t monotonic_ms(const Clock& clock) {
    return static_cast<std::uint64_t>(
        std::chrono::duration_cast<std::chrono::milliseconds>(clock.now().time_since_epoch()).count());
}

// The same clock, which all programs share, in units of 100 ns.
inline std::int64_t monotonic_100ns(TimePoint time) {
    return std::chrono::duration_cast<std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>>(
               time.time_since_epoch())
        .count();
}

}
