#pragma once
#include <cstdint>
#include <string>
#include "base/core/clock.hpp"

namespace tarnivel {

// By this time is judged whether what the player made is old enough to be deleted: the latest that the clock has kept
// to for a day. One that is weeks ahead for a match makes nothing old so, and a holiday costs a day's patience. 0 on
// the first day.
std::uint64_t settled_time_ms(const Clock& clock = system_clock());

// Below: the steps of the above.

struct ClockReading {
    std::uint64_t unix_ms = 0;
    std::uint64_t running_ms = 0;  // since the machine was started, whatever the clock says
    std::string start;             // tells one start of the machine from another
};
struct ClockHistory {
    std::uint64_t settled_ms = 0;
    ClockReading waiting;  // settles once the clock has kept to it for a day
};
ClockHistory with_reading(ClockHistory history, const ClockReading& now);

}
