#pragma once
#include "base/core/clock.hpp"

namespace tarnivel::recorder {

// The monotonic clock, which all programs share, in units of 100 ns.
inline std::int64_t monotonic_100ns(TimePoint time) {
    return std::chrono::duration_cast<std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>>(
               time.time_since_epoch())
        .count();
}

}
