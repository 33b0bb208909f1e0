#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <utility>

namespace tarnivel::coach {

// Since when the minions of a lane are in a state; by lane and state
struct LaneWaveHold {
    std::uint64_t since_ms = 0, last_ms = 0;
    std::uint64_t gap_ms = 0;  // how long it may go unseen
};
using LaneWaveHolds = std::map<std::pair<std::string, std::string>, LaneWaveHold>;

}
