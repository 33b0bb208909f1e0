#pragma once
#include <optional>
#include <string_view>
#include <vector>
#include "coach/reminders/conditions/reminder_pass.hpp"

namespace tarnivel::coach {

// The players of a match with their lanes, as the figures for rules' texts need them
struct PlacedPlayer {
    const Json* entry = nullptr;
    bool is_ally = false;
    bool has_team = false;
    std::optional<std::string_view> lane;
};

struct MetricsRoster {
    MetricsRoster(const ReminderPass& pass, const Json& player);

    // The only one there; nothing when there are several.
    const Json* enemy_in(std::string_view lane) const;
    const Json* only_in(std::string_view lane, bool is_ally) const;

    std::vector<PlacedPlayer> players;
    bool is_full = false;  // ten players, all with a team
};

struct MetricLane {
    std::string_view name, key_name, label;
};
inline constexpr MetricLane metric_lanes[] = {{"top", "top", "TOP"},
                                              {"jungle", "jungler", "JUNGLE"},
                                              {"mid", "mid", "MID"},
                                              {"adc", "adc", "ADC"},
                                              {"support", "support", "SUPPORT"}};

// Writes only what is there.
void set_number(Json& metrics, std::string_view name, const Json& number);

}
