#pragma once
#include <string_view>

namespace tarnivel::coach {

// Plans know only the opening and the rest of the match, and so do the player's switches for them.
constexpr std::string_view mainline_phase_key(std::string_view phase) {
    return phase == "opening" ? "opening" : "mid_late";
}
constexpr std::string_view mainline_feature_key(std::string_view phase) {
    return phase == "opening" ? "openingMainline" : "midLateMainline";
}

}
