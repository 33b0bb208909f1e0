#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"
#include "coach/facts/minimap_icons.hpp"

// Where the player stands on the minimap while another champion's icon covers his own.
namespace tarnivel::coach {

// His icon as it was last seen
struct SelfIconAnchor {
    evidence::PixelBox icon_box;
    Json minimap_box;
    std::uint64_t observed_at_ms = 0;
    MapPoint at;
    double confidence = 0;
    std::string frame_id, champion;
};

struct SelfOcclusionMemory {
    std::optional<SelfIconAnchor> anchor;
    std::string game_key, player_id;  // whose icon it is
    std::string last_evidence_frame_id;
    std::uint64_t last_evidence_observed_at_ms = 0, last_now_ms = 0;
};

// "self_icon_occlusion_v1": where he was seen last, for two seconds at most, and who hides him. Null while he is seen,
// and when he may have gone.
Json evaluate_status_occlusion(SelfOcclusionMemory& memory, const LiveMatch& match, const Json& visual_evidence,
                               std::string_view game_key, std::uint64_t now_ms);

}
