/*
 * Measures a lane as distance walked along its path and derives from that how far somebody still
 * is from the enemy's outer turret.
 */
#include "coach/lanes/travel.hpp"
#include <algorithm>
#include <cmath>
#include <vector>
#include "base/game/lane_paths.hpp"

namespace tarnivel::coach {

LaneLandmarks lane_landmarks(std::string_view lane, std::string_view team) {
    constexpr std::size_t outer = 3;  // the outer turret's place from either end
    const auto path = lane_path(lane);
    std::vector<double> walked(path.size());
    for (std::size_t i = 1; i < path.size(); ++i) walked[i] = walked[i - 1] + distance(path[i - 1], path[i]);
    if (path.empty()) return {};
    // A path that isn't empty needs at least four points here. With eight points 10 apart, lower
    // is 30 and upper 40; ORDER starts from 0, the other team from 70 with the two turrets
    // swapped.
    const double lower = walked[outer], upper = walked[path.size() - 1 - outer];
    return team == "ORDER" ? LaneLandmarks{0, lower, upper} : LaneLandmarks{walked.back(), upper, lower};
}

double distance_to_enemy_outer(std::string_view lane, std::string_view team, const TravelOrigin& origin) {
    const LaneLandmarks marks = lane_landmarks(lane, team);
    if (origin.kind == TravelOrigin::Kind::fountain) return std::abs(marks.enemy_outer - marks.base);
    const auto from = project_onto_lane_path(lane, origin.at);
    if (origin.kind == TravelOrigin::Kind::measured && from)
        return std::abs(marks.enemy_outer - from->along) + from->off;
    // A measured place that can't be projected ends up here too, and is taken to be midway between
    // the outer turrets.
    return std::abs(marks.enemy_outer - marks.own_outer) / 2;
}

}
