#pragma once
#include "coach/jungle/lane_windows.hpp"

namespace tarnivel::coach {

// How urgently an ally needs help
double alert_score(const AllyHealthAlert& alert);

// Takes this moment's health of the allies in the lane, and tells of the one who needs help most.
std::optional<AllyHealthAlert> update_ally_health(std::vector<AllyHealthSample>& history, std::string_view lane,
                                                  const Json& champions, std::uint64_t now_ms);

}
