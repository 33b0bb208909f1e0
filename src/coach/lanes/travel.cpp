#include "coach/lanes/travel.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>
#include "base/game/lane_paths.hpp"

namespace tarnivel::coach {

std::optional<LaneProjection> project_onto_lane_path(std::string_view lane, MapPoint point) {
    const auto path = lane_path(lane);
    if (path.empty()) return {};
    LaneProjection nearest{.off = std::numeric_limits<double>::infinity()};
    double walked = 0;
    for (std::size_t i = 0; i + 1 < path.size(); ++i) {
        const MapPoint from = path[i], step{path[i + 1].x - from.x, path[i + 1].y - from.y};
        const double length = std::hypot(step.x, step.y);
        const double part =
            std::clamp(((point.x - from.x) * step.x + (point.y - from.y) * step.y) / (length * length), 0.0, 1.0);
        const double off = distance(point, {from.x + part * step.x, from.y + part * step.y});
        if (off < nearest.off) nearest = {walked + part * length, off};
        walked += length;
    }
    return nearest;
}

std::optional<NearLane> nearest_lane_projection(MapPoint point) {
    constexpr double lane_reach = 1800;
    std::optional<NearLane> nearest;
    for (std::string_view lane : {"top", "mid", "bot"}) {
        const LaneProjection at = *project_onto_lane_path(lane, point);
        if (at.off <= lane_reach && (!nearest || at.off < nearest->at.off)) nearest = {lane, at};
    }
    return nearest;
}

LaneLandmarks lane_landmarks(std::string_view lane, std::string_view team) {
    constexpr std::size_t outer = 3;  // the outer turret's place from either end
    const auto path = lane_path(lane);
    std::vector<double> walked(path.size());
    for (std::size_t i = 1; i < path.size(); ++i) walked[i] = walked[i - 1] + distance(path[i - 1], path[i]);
    if (path.empty()) return {};
    const double lower = walked[outer], upper = walked[path.size() - 1 - outer];
    return team == "ORDER" ? LaneLandmarks{0, lower, upper} : LaneLandmarks{walked.back(), upper, lower};
}

double distance_to_enemy_outer(std::string_view lane, std::string_view team, const TravelOrigin& origin) {
    const LaneLandmarks marks = lane_landmarks(lane, team);
    if (origin.kind == TravelOrigin::Kind::fountain) return std::abs(marks.enemy_outer - marks.base);
    const auto from = project_onto_lane_path(lane, origin.at);
    if (origin.kind == TravelOrigin::Kind::measured && from)
        return std::abs(marks.enemy_outer - from->along) + from->off;
    return std::abs(marks.enemy_outer - marks.own_outer) / 2;
}

}
