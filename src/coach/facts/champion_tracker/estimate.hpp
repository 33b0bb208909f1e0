#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/game/map_geometry.hpp"

namespace tarnivel::coach {

// How an estimate was made, by the number that the calibration's groups are named after ("R3")
enum class EstimateSource : std::uint8_t {
    unknown,
    minimap,
    self_on_screen,  // by the health bar
    retained,        // carried on from an earlier one
    respawn,
    purchase,
    event,
    ally_on_screen
};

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
    EstimateSource source = EstimateSource::unknown;
    EstimateSource origin = EstimateSource::unknown;  // the source of the estimate that it was carried on from

    bool is_of(std::string_view key, std::string_view its_team) const {
        return champion_key == key && team == its_team;
    }
};

}
