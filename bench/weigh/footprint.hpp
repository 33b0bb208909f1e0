#pragma once
#include <cstdint>

namespace tarnivel::bench {

// What a program takes with all the processes that it started.
struct Footprint {
    double megabytes = 0;
    double processor_sec = 0;
};
Footprint footprint_of(std::uint32_t pid);
double own_processor_sec(std::uint32_t pid);  // without its children that still run

}
