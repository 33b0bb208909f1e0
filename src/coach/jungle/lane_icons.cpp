/*
 * Picks one side's champion icons out of the minimap frame, dropping doubtful ones and those
 * without a lane or a progress; each result refers to its icon's JSON, which must outlive the
 * list.
 */
#include "coach/jungle/lane_icons.hpp"
#include "coach/facts/lane_positions.hpp"
#include "coach/facts/presence_readers.hpp"

namespace tarnivel::coach {

std::vector<LaneIcon> icons_in_lanes(const Json& visual_evidence, std::string_view side) {
    std::vector<LaneIcon> found;
    for (const Json& icon : frame_positions(visual_evidence).items()) {
        if (icon["team"].as_text() != side) continue;
        const auto lane = evidence::evidence_lane_region(icon);
        const auto progress = lane_progress_of(icon);
        if (lane && progress && !is_doubtful_icon(icon))
            found.push_back({icon, *lane, *progress, icon["confidence"].as_f64().value_or(0)});
    }
    return found;
}

}
