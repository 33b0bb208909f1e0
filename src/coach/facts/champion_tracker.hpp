#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/game/map_geometry.hpp"

namespace tarnivel::coach {

// Where a champion probably is. Times are game seconds, distances map units.
struct TrackedChampionEstimate {
    std::optional<double> last_observed_at;
    std::string champion_key;
    std::string team;      // "ORDER" or "CHAOS"
    std::string relation;  // "self", "ally" or "enemy"
    MapPoint at;
    double radius = 0;  // how far it may be from there
    double observed_at = 0;
    double age = 0;
    std::optional<std::string> group, motion;  // only of an estimate that has been carried on
    bool observed_now = false;
    std::uint8_t source = 0;
    std::uint8_t origin = 0;  // the source of the estimate that it was carried on from
};

}
