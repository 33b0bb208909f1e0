/*
 * Holds the lanes as bent lines between the two fountains and takes the turrets of each lane from
 * their bends, while inhibitors and nexus turrets have coordinates of their own. The list of
 * structures is built through lane_path() on the first call of team_lane_structure_points() and
 * then kept, so the spans handed out stay valid.
 */
#include "base/game/lane_paths.hpp"
#include <vector>

namespace tarnivel {

namespace {

constexpr MapPoint order_fountain{554, 581}, chaos_fountain{14287, 14383};
// Turrets are taken from these paths by index, so adding or dropping a point near an end moves
// them. A path needs at least eight points, or the outer turrets of both teams would fall on the
// same bend.
constexpr MapPoint top_path[] = {order_fountain, {1169, 4287},  {1512, 6699},   {981, 10441},  {1300, 13400},
                                 {4318, 13875},  {7943, 13411}, {10481, 13650}, chaos_fountain};
constexpr MapPoint mid_path[] = {order_fountain, {3651, 3696},  {5048, 4812},   {5846, 6396},
                                 {8955, 8510},   {9767, 10113}, {11134, 11207}, chaos_fountain};
constexpr MapPoint bot_path[] = {order_fountain, {4281, 1253},  {6919, 1483},   {10504, 1029}, {13520, 1420},
                                 {13866, 4505},  {13327, 8226}, {13624, 10572}, chaos_fountain};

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
                const auto path = lane_path(lane);
                // ORDER counts from the front and CHAOS from the back, each leaving out its
                // fountain. On the middle path with its 8 points, the outer turrets (i = 2) are at
                // index 3 and 4.
                const std::size_t at = base.team == "ORDER" ? i + 1 : path.size() - 2 - i;
                structures.push_back({path[at], base.team, name, tiers[i]});
            }
        // The inhibitors of a base must stand in the order of lanes: top, mid, bot.
        for (std::size_t i = 0; i < std::size(lanes); ++i)
            structures.push_back({base.inhibitors[i], base.team, lanes[i].first, "inhib"});
        for (const MapPoint turret : base.nexus_turrets) structures.push_back({turret, base.team, "MID", "nexus"});
    }
    return structures;
}

}

// Any text but "ORDER" gives the CHAOS fountain, an empty one too.
MapPoint team_fountain(std::string_view team) { return team == "ORDER" ? order_fountain : chaos_fountain; }

std::span<const MapPoint> lane_path(std::string_view lane) {
    if (lane == "top") return top_path;
    if (lane == "mid") return mid_path;
    return lane == "bot" ? std::span<const MapPoint>(bot_path) : std::span<const MapPoint>();
}

std::span<const StructurePoint> team_lane_structure_points() {
    static const std::vector<StructurePoint> structures = build_structures();
    return structures;
}

}
