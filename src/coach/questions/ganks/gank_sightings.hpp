#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// What the match's facts tell of an enemy's whereabouts, as gank answers read it. Times are seconds.
namespace tarnivel::coach {

std::optional<std::string_view> gank_lane(const Json& text);  // "top", "mid", "bot" or "jungle", of roles and regions
bool plays_jungle(const Json& player);

// Where he was seen last, {ageSec, region, oppositeMapSide}; null when that can't be told.
const Json& latest_sighting(const Json& player);
std::optional<double> earliest_arrival(const Json& player);

// Why he may be near: "near_last_sighting" or "recent_possible_arrival". Empty when he isn't likely to be.
std::string_view nearness(const Json& player);

std::string arrival_phrase(double seconds, std::string_view locale);
// "打野刚在上河道露头"; none without a sighting
std::optional<std::string> sighting_phrase(const Json& player, std::string_view name, std::string_view locale);
std::string region_in(std::string_view region, std::string_view locale);
std::int64_t to_even(double value);  // halves to the even neighbour

}
