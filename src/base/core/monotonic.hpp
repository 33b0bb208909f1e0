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

}
