#pragma once
#include "coach/jungle/lane_gank.hpp"

namespace tarnivel::coach {

// What a lane's evidence is taken from
struct GankLaneSources {
    const Json& minion_counts;     // by lane, as the camera shows them
    const Json& visual_evidence;   // with the icons on the minimap
    const Json& champions;         // "live_champion_state_v1" with the player's "rankBand"
    std::string_view team;         // the player's
    std::string_view camera_lane;  // empty when it isn't known
};
LaneGankEvidence build_gank_lane_context(std::string_view lane, const GankLaneSources& sources);

}
