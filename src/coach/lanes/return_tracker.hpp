#pragma once
#include <span>
#include <string_view>
#include "coach/lanes/lane_opportunity_state.hpp"
#include "coach/lanes/lane_players.hpp"

// Follows the dead opponents of a lane until they are back in it: they respawn, then they walk.
namespace tarnivel::coach {

inline constexpr double return_lead_seconds = 13;  // how long before his arrival an opponent is announced

// From the fountain to the lane
inline double return_walk_seconds(std::string_view lane) { return lane == "mid" ? 17 : 22; }

struct LaneMoment {
    const LiveMatch& match;
    double game_time = 0;
    std::uint64_t now_ms = 0;
};

// The returns that are due with this tick, each of them once
std::vector<ReturnEvent> update_return_tracker(ReturnTracker& tracker, std::string_view lane,
                                               std::span<const LivePlayer* const> enemies, const LaneMoment& moment);

struct ReturnTimer {
    std::string champion;
    std::uint64_t deaths = 0;
    std::uint64_t expires_at_ms = 0;
};
std::vector<ReturnTimer> active_return_timers(const ReturnTracker& tracker, std::uint64_t now_ms);

// Nobody is left to follow. What has been announced stays known.
void clear_return_tracker(ReturnTracker& tracker);

}
