#pragma once
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// A champion whose icon lies in a lane ("top", "mid" or "bot"), and sure enough to be reckoned with
struct LaneIcon {
    const Json& icon;
    std::string_view lane;
    double progress = 0;  // along the lane, from the lower left base
    double confidence = 0;
};
std::vector<LaneIcon> icons_in_lanes(const Json& visual_evidence, std::string_view side);  // "ally" or "enemy"

}
