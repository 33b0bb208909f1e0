#include "coach/jungle/lane_icons.hpp"
#include "coach/facts/lane_positions.hpp"

namespace tarnivel::coach {

std::vector<LaneIcon> icons_in_lanes(const Json& visual_evidence, std::string_view side) {
    constexpr double least_confidence = 0.55;
    std::vector<LaneIcon> found;
    for (const Json* icon : minimap_icons(visual_evidence)) {
        if ((*icon)["team"].as_text() != side) continue;
        const auto lane = evidence::evidence_lane_region(*icon);
        const auto progress = lane_progress_of(*icon);
        // Nothing at all, or 0, only says that the source doesn't tell how sure it is.
        const double confidence = (*icon)["confidence"].as_f64().value_or(0);
        const bool is_doubtful = confidence > 0 && confidence < least_confidence;
        if (lane && progress && !is_doubtful) found.push_back({*icon, *lane, *progress, confidence});
    }
    return found;
}

}
