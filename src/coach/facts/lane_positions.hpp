#pragma once
#include <optional>
#include <string_view>
#include "base/game/map_geometry.hpp"
#include "coach/facts/minimap_icons.hpp"

// How champions stand to the lanes, by their icons on the minimap: "top", "mid" and "bot". Progress along a lane goes
// from 0 at the lower left base to 1 at the upper right one.
namespace tarnivel::coach {

const Json* champion_minimap_position(const Json& evidence, std::string_view team, std::string_view champion);

std::optional<MapPoint> entity_game_coord(const Json& entry);  // also where it stands without a name for the space
std::optional<double> lane_progress_of(const Json& entry);     // where that isn't sure, rather in the middle

bool coord_on_lane_side(std::string_view lane, MapPoint at);
bool lane_progress_pushed_for_team(std::string_view team, double progress);  // well into the enemy's half
// How deep in the team's own half of the lane the champion stands; none when he is beyond it.
std::optional<double> depth_in_own_half(std::string_view team, const Json& entry, double progress);

// What shows that the player is at the lane: "ostrel_self_minimap_coord" and the like; empty when nothing does.
struct OwnChampion {
    std::string_view team, name;
};
std::string_view self_position_source(const Json& evidence, const Json& live_context, const OwnChampion& self,
                                      std::string_view lane);

// The allies who play a lane: whether one of them was seen, and whether one is at home
struct LaneAllies {
    bool located = false, at_home = false;
    bool operator==(const LaneAllies&) const = default;
};
LaneAllies champion_lane_position(const Json& evidence, const Json& live_champions, std::string_view team,
                                  std::string_view lane);

// Whether the player stands so that he could come to an ally who has pushed into the enemy's half
struct PushedAlly {
    const Json& icon;
    double progress = 0;
    bool is_pushed = false;
};
bool gank_setup_for_pushed_ally(const Json& evidence, const Json& live_champions, const OwnChampion& self,
                                std::string_view lane, const PushedAlly& ally);

}
