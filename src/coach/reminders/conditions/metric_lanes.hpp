/*
 * Ties each of the five positions' names to its key name and its role in the match; only the
 * jungle's key name, "jungler", differs from the name itself.
 */
#pragma once
#include <string_view>
#include "coach/reminders/conditions/reminder_pass.hpp"

namespace tarnivel::coach {

struct MetricLane {
    std::string_view name, key_name;
    MatchRole role;
};
inline constexpr MetricLane metric_lanes[] = {{"top", "top", MatchRole::top},
                                              {"jungle", "jungler", MatchRole::jungle},
                                              {"mid", "mid", MatchRole::mid},
                                              {"adc", "adc", MatchRole::adc},
                                              {"support", "support", MatchRole::support}};

}
