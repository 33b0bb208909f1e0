#pragma once
#include <cstdint>
#include <mutex>
#include <optional>
#include "base/core/clock.hpp"

namespace tarnivel {

// Lets one message through a period and counts those that it held back.
class LogThrottle {
public:
    explicit LogThrottle(Duration period) : period_(period) {}
    // How many were held back since the last one let through; nothing when this one is held back too.
    std::optional<std::uint64_t> pass(TimePoint now);

private:
    std::mutex mutex_;
    Duration period_;
    std::optional<TimePoint> last_;
    std::uint64_t held_back_ = 0;
};

// For what could be logged every second of a match
struct MinuteLogGate : LogThrottle {
    MinuteLogGate() : LogThrottle(1min) {}
};

}
