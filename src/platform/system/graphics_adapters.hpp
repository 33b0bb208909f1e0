#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace tarnivel {

struct GraphicsAdapter {
    std::uint64_t dedicated_bytes = 0;
    bool unified_memory = false;  // it works in the machine's own
    std::string name = {};        // as its driver calls it
};
bool has_graphics_card();

// Those that draw by hardware of this machine. None when the system can't tell. Loads their drivers
// into this process: the program asks recorder::installed_graphics_adapters().
std::vector<GraphicsAdapter> graphics_adapters();

}
