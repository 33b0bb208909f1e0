/*
 * Measures how far along a lane and how far beside it a point lies, by dropping a perpendicular
 * onto the lane. Two functions work on the bent paths of lane_path(), one for a given lane and one
 * that compares all three. mid_lane_progress() uses a single straight line instead, so its part
 * doesn't match a distance along the middle path.
 */
#include "base/game/lane_projection.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/game/lane_paths.hpp"

namespace tarnivel {

std::optional<LaneProjection> project_onto_lane_path(std::string_view lane, MapPoint point) {
    const auto path = lane_path(lane);
    if (path.empty()) return {};
    LaneProjection nearest{.off = std::numeric_limits<double>::infinity()};
    double walked = 0;
    for (std::size_t i = 0; i + 1 < path.size(); ++i) {
        const MapPoint from = path[i], step{path[i + 1].x - from.x, path[i + 1].y - from.y};
        const double length = std::hypot(step.x, step.y);
        // The foot of the perpendicular as a part of this segment. Clamping measures a point
        // beyond either end to that end. Neighbouring path points must differ, or this divides by
        // zero.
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
        // Can be dereferenced because these three names have paths; a name without one would give
        // an empty optional.
        const LaneProjection at = *project_onto_lane_path(lane, point);
        if (at.off <= lane_reach && (!nearest || at.off < nearest->at.off)) nearest = {lane, at};
    }
    return nearest;
}

std::optional<double> mid_lane_progress(MapPoint point) {
    // These ends repeat the second and seventh point of the middle path, where the base turrets
    // stand, and have to change with them.
    constexpr MapPoint from{3651, 3696}, way{11134 - 3651, 11207 - 3696};
    constexpr double width = 550, first = 0.08, last = 0.92;
    const double part = ((point.x - from.x) * way.x + (point.y - from.y) * way.y) / (way.x * way.x + way.y * way.y);
    // The part isn't clamped, so points behind either turret drop out by the limits. Halfway, at
    // 0.5, is (7392.5, 7451.5).
    const bool is_there =
        part >= first && part <= last && distance(point, {from.x + part * way.x, from.y + part * way.y}) <= width;
    return is_there ? std::optional(part) : std::nullopt;
}

}
