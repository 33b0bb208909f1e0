#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// What is known of champions against one another in lane, reviewed by hand. A champion is given by its key in the form
// in which champions are compared, a role as the coach names it ("MID"); null where there is no entry.
namespace tarnivel {

const Json& lane_band_entry(std::string_view champion_key, std::string_view role);
// How strong it is in lane at a level: -1, 0 or 1. None above level 9.
std::optional<int> lane_band_value(const Json& entry, std::int64_t level);
std::string_view lane_band_key(std::int64_t level);  // "2-3"; empty above level 9

// {waitFor, tradeWith}: the ability that others bait out of it, and the one that it trades with
const Json& lane_duel_entry(std::string_view champion_key, std::string_view role);

std::string_view lane_bands_version();
std::string_view lane_duel_version();

}
