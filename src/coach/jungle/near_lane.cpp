/*
 * Decides whether the player is close enough to a lane to act there, and names the evidence for
 * it. His own minimap icon is tried first, by lane region, distance to the target, known jungle
 * spots and at last the icon's semantic tags; what others reported is the fallback. The result is
 * empty when nothing shows it.
 */
#include "coach/jungle/near_lane.hpp"
#include <algorithm>
#include <cmath>
#include <span>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/facts/position_reports.hpp"

namespace tarnivel::coach {

namespace {

// Places in the jungle from which a lane is near. Those of a lane's side lie on one team's half or between both.
struct Spot {
    std::string_view team, lane;  // the team is empty for both
    MapPoint at;
    // In game coordinates. The river spots between both halves are wider, with 2800.
    double radius = 2350;
};
// The four spots of the middle are also side spots of top or bot, so a player at one of them can
// be near two lanes.
constexpr Spot spots[] = {
    {"ORDER", "top", {3835, 6541}},  {"ORDER", "top", {2089, 8453}},   {"CHAOS", "top", {7809, 9642}},
    {"CHAOS", "top", {6435, 12372}}, {"", "top", {4949, 10459}, 2800}, {"ORDER", "bot", {8366, 2585}},
    {"ORDER", "bot", {7122, 5203}},  {"CHAOS", "bot", {12675, 6392}},  {"CHAOS", "bot", {11115, 8323}},
    {"", "bot", {9945, 4312}, 2800}, {"", "mid", {7122, 5203}},        {"", "mid", {3835, 6541}},
    {"", "mid", {7809, 9642}},       {"", "mid", {11115, 8323}},
};

// A band along the diagonal: (7000, 5000) is 2000 off and inside, (3000, 6000) is 3000 off and
// outside. The limits at both ends leave out the bases.
bool is_around_middle(MapPoint at) {
    constexpr double off_lane = 2600, begin = 2600, end = 12200;
    return std::abs(at.x - at.y) <= off_lane && std::min(at.x, at.y) >= begin && std::max(at.x, at.y) <= end;
}

// With an unknown team, the spots of both halves count.
bool is_gank_spot(MapPoint at, std::string_view team, std::string_view lane) {
    const bool has_side = team == "ORDER" || team == "CHAOS";
    return std::ranges::any_of(spots,
                               [&](const Spot& spot) {
                                   return spot.lane == lane && (spot.team.empty() || !has_side || spot.team == team) &&
                                          distance(at, spot.at) <= spot.radius;
                               }) ||
           (lane == "mid" && is_around_middle(at));
}

}

std::string_view strong_proximity_source(const Json& visual_evidence, const Json& live_context, const OwnChampion& self,
                                         std::string_view lane, const Json& target) {
    constexpr double near_target = 3600;
    if (const Json* icon = champion_minimap_position(visual_evidence, self.team, self.name)) {
        if (evidence::evidence_lane_region(*icon) == lane) return "ostrel_self_minimap_lane_region_strong";
        // Either position may be missing; the tests that need it are then skipped and the semantic
        // tags still get their turn.
        const auto own = entity_game_coord(*icon), other = entity_game_coord(target);
        if (own && other && distance(*own, *other) <= near_target) return "ostrel_self_minimap_distance_to_target";
        if (own && is_gank_spot(*own, trim(self.team), lane)) return "ostrel_self_minimap_strong_coord";
        const std::string_view region =
            json_first_string((*icon)["semantic"], {"segment_tag", "segmentTag", "zone_role", "zoneRole"});
        // The tag is wrapped as a report of its own, so the same rule judges it as judges reported
        // regions.
        if (reported_near_lane(Json::object({{"region", region}}), lane)) return "ostrel_self_minimap_strong_semantic";
    }
    return self_position_nearby_signal(live_context, lane);
}

}
