#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

inline constexpr std::array<std::string_view, 3> gank_lanes = {"top", "mid", "bot"};
template <class T>
using PerLane = std::array<T, gank_lanes.size()>;
using LaneCounts = PerLane<std::int64_t>;

// "TOP", "MIDDLE", "BOTTOM" or "UTILITY", as the match itself says; else "UNKNOWN". For all but the junglers.
std::string_view laner_position(const Json& participant);

// Where a player belongs, and how we know; both empty when nothing tells. `seen` counts the minutes of the early game
// that he spent in each lane.
struct AssignedLane {
    std::string_view lane, source;
};
AssignedLane assigned_lane(const Json& participant, bool is_jungler, const LaneCounts& seen);

}
