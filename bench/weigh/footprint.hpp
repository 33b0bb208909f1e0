#pragma once
#include <cstdint>

namespace tarnivel::bench {

// What a program takes with all the processes that it started.
struct Footprint {
    double megabytes = 0;
    double processor_sec = 0;
};
Footprint footprint_of(std::uint32_t pid);

}
