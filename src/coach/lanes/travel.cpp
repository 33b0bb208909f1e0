#include "coach/lanes/travel.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace tarnivel::coach {

namespace {

constexpr MapPoint order_fountain{554, 581}, chaos_fountain{14287, 14383};
constexpr MapPoint top_path[] = {order_fountain, {1169, 4287},  {1512, 6699},   {981, 10441},  {1300, 13400},
                                 {4318, 13875},  {7943, 13411}, {10481, 13650}, chaos_fountain};
constexpr MapPoint mid_path[] = {order_fountain, {3651, 3696},  {5048, 4812},   {5846, 6396},
                                 {8955, 8510},   {9767, 10113}, {11134, 11207}, chaos_fountain};
constexpr MapPoint bot_path[] = {order_fountain, {4281, 1253},  {6919, 1483},   {10504, 1029}, {13520, 1420},
                                 {13866, 4505},  {13327, 8226}, {13624, 10572}, chaos_fountain};

std::span<const MapPoint> path_of(std::string_view lane) {
    if (lane == "top") return top_path;
    if (lane == "mid") return mid_path;
    return lane == "bot" ? std::span<const MapPoint>(bot_path) : std::span<const MapPoint>();
}

// The turrets stand where the paths bend: the second, third and fourth point from each end.
std::vector<StructurePoint> build_structures() {
    struct Base {
        std::string_view team;
        MapPoint inhibitors[3], nexus_turrets[2];
    };
    constexpr Base bases[] = {
        {"ORDER", {{1172, 3583}, {3210, 3217}, {3468, 1230}}, {{1748, 2270}, {2177, 1807}}},
        {"CHAOS", {{11275, 13663}, {11593, 11669}, {13611, 11319}}, {{12611, 13084}, {13052, 12612}}}};
    constexpr std::pair<std::string_view, std::string_view> lanes[] = {{"TOP", "top"}, {"MID", "mid"}, {"BOT", "bot"}};
    constexpr std::string_view tiers[] = {"base", "inner", "outer"};

    std::vector<StructurePoint> structures;
    for (const Base& base : bases) {
        for (const auto& [name, lane] : lanes)
            for (std::size_t i = 0; i < std::size(tiers); ++i) {
                const auto path = path_of(lane);
                const std::size_t at = base.team == "ORDER" ? i + 1 : path.size() - 2 - i;
                structures.push_back({path[at], base.team, name, tiers[i]});
            }
        for (std::size_t i = 0; i < std::size(lanes); ++i)
            structures.push_back({base.inhibitors[i], base.team, lanes[i].first, "inhib"});
        for (const MapPoint turret : base.nexus_turrets) structures.push_back({turret, base.team, "MID", "nexus"});
    }
    return structures;
}

}

std::span<const StructurePoint> team_lane_structure_points() {
    static const std::vector<StructurePoint> structures = build_structures();
    return structures;
}

std::optional<LaneProjection> project_onto_lane_path(std::string_view lane, MapPoint point) {
    const auto path = path_of(lane);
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
    const auto path = path_of(lane);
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

MapPoint team_fountain(std::string_view team) { return team == "ORDER" ? order_fountain : chaos_fountain; }

}
