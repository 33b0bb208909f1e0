#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/game/roles.hpp"
#include "coach/facts/arrivals.hpp"

namespace tarnivel::coach {

// Where the player is, and how that is known: "observed", "memory" (worked out from where he was seen just before),
// "recent", "lane_midpoint", "last_seen" or "none".
struct SelfPosition {
    std::optional<MapPoint> at;
    std::string_view source = "none";
    std::string assumption;  // in Chinese words, where it is no more than that: "按你12秒前的位置算"
};
SelfPosition estimate_self_position(const Whereabouts& places, MatchRole role);

// Whole seconds for a way; none where it can't be told.
std::optional<std::uint64_t> travel_seconds(const std::optional<MapPoint>& from, const std::optional<MapPoint>& to,
                                            std::optional<double> move_speed);

}
