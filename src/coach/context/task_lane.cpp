/*
 * Reduces the ways in which a task names its lane to "top", "mid" or "bot", from its target fields
 * or from the start of its id; none when no lane can be told.
 */
#include "coach/context/task_lane.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::coach {

std::optional<std::string_view> normalize_task_lane(std::string_view text) {
    const std::string lane = ascii_lower(trim(text));
    if (lane == "top") return "top";
    if (one_of(lane, {"mid", "middle"})) return "mid";
    // Both roles of the bottom lane count as the lane itself.
    if (one_of(lane, {"bot", "bottom", "adc", "support"})) return "bot";
    return {};
}

std::optional<std::string_view> task_target_lane(const Json& task) {
    // Text that names no lane doesn't end the search; the first usable entry of the list decides
    // then.
    if (auto lane = normalize_task_lane(json_first_string(task, {"targetLane", "target_lane"}))) return lane;
    for (const Json& text : first_present_key(task, {"targetLanes", "target_lanes"}).items())
        if (auto lane = normalize_task_lane(text_of(text))) return lane;
    return {};
}

// The result is a view into the id, so the id must outlive it. An id shorter than four characters
// simply doesn't match.
std::optional<std::string_view> lane_of_task_key(std::string_view task_id) {
    const std::string_view prefix = task_id.substr(0, 4);
    return one_of(prefix, {"top_", "mid_", "bot_"}) ? std::optional(prefix.substr(0, 3)) : std::nullopt;
}

}
