#pragma once
#include <cstdint>
#include <string_view>

namespace tarnivel::bench {

// What a program takes with all the processes that it started.
struct Footprint {
    double megabytes = 0;
    double processor_sec = 0;
};
Footprint footprint_of(std::uint32_t pid);
double processor_ticks(std::string_view stat);  // by the kernel's file "stat" of a process or a thread
double own_processor_sec(std::uint32_t pid);    // without its children that still run

}
