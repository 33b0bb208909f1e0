#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/map_geometry.hpp"
#include "coach/facts/minimap_icons.hpp"

// How others read where champions stand, hidden ones included: from "statusPresence" in the evidence of the same frame.
namespace tarnivel::coach {

const Json* matching_status_presence(const Json& evidence);  // a list of icons; none when it isn't this frame's
const Json& frame_positions(const Json& evidence);           // the same, else the icons as they were seen
const Json* only_icon_of(const RosterPlayer& player, const Json& positions);  // none when there are two

// How far from his place a champion can be: 0 where he was seen, infinite where that isn't known.
double estimated_position_radius(const Json& entry);

// How far an ally who is hidden can be from the point; nothing for others.
std::optional<double> estimated_ally_distance_bound(const Json& evidence, std::string_view champion, MapPoint point);

// How many living players of the holder's team there are, whose place is known, and who is at the objective in time
struct TeamArrivals {
    int considered = 0, located = 0, arriving = 0;
    bool operator==(const TeamArrivals&) const = default;
};
std::optional<TeamArrivals> team_minimap_positions(const Json& snapshot, const Json& side_holder, const Json& evidence,
                                                   std::string_view objective, double seconds, std::uint64_t now_ms);

}
