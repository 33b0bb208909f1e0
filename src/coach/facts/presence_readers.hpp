#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/game/live_match.hpp"
#include "base/game/map_geometry.hpp"

// How others read where champions stand, hidden ones included: from "statusPresence" in the evidence of the same frame.
namespace tarnivel::coach {

const Json* matching_status_presence(const Json& evidence);  // a list of icons; none when it isn't this frame's
const Json& frame_positions(const Json& evidence);           // the same, else the icons as they were seen
const Json* only_icon_of(const LivePlayer& player, const Json& positions);  // none when there are two

// How far from his place a champion can be: 0 where he was seen, infinite where that isn't known.
double estimated_position_radius(const Json& entry);

// How far an ally who is hidden can be from the point; nothing for others.
std::optional<double> estimated_ally_distance_bound(const Json& evidence, std::string_view champion, MapPoint point);

}
