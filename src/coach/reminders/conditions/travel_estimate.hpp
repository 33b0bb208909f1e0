#pragma once
#include <optional>
#include <string_view>
#include "coach/reminders/conditions/positions.hpp"

namespace tarnivel::coach {

// Where a walk to "top", "mid", "bot" or a great monster ends
std::optional<MapPoint> travel_target(std::string_view target);

// How long the player needs to get there, from where he was last known to be or will return to life
struct TravelEstimate {
    double seconds = 0;
    double age = 0;  // of the position that it starts from
};
std::optional<TravelEstimate> self_travel_estimate(std::string_view target, const ConditionContext& context);

}
