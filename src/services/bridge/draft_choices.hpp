#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::bridge {

// What the player chose and what was worked out for the current draft: an area of the bridge's state.
struct DraftChoices {
    std::optional<std::string> draft_focus_role;
    std::string style_preference = "balanced";
    Json lane_correction;
    Json algo_result;
};

}
