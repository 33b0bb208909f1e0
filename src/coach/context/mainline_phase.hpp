#pragma once
#include <string_view>

namespace tarnivel::coach {

constexpr std::string_view mainline_phase_at(double game_time) {
    constexpr double mid_from = 840, late_from = 1500;
    return game_time < mid_from ? "opening" : game_time < late_from ? "mid" : "late";
}

// Plans know only the opening and the rest of the match, and so do the player's switches for them.
constexpr std::string_view mainline_phase_key(std::string_view phase) {
    return phase == "opening" ? "opening" : "mid_late";
}
constexpr std::string_view mainline_feature_key(std::string_view phase) {
    return phase == "opening" ? "openingMainline" : "midLateMainline";
}

}
