#pragma once
#include <string_view>

namespace tarnivel::coach {

constexpr std::string_view mainline_phase_at(double game_time) {
    constexpr double mid_from = 840, late_from = 1500;
    return game_time < mid_from ? "opening" : game_time < late_from ? "mid" : "late";
}

}
