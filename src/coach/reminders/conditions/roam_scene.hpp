#pragma once
#include <optional>
#include <string_view>
#include "base/game/map_geometry.hpp"
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// What stands around the player while an enemy may be on his way to him. The same for all enemies of a pass.
class RoamScene {
public:
    explicit RoamScene(const ConditionContext& context);

    const ConditionContext& context;
    const Json& battlefield;
    const std::optional<MapPoint> self;  // where the player is, on the map
    const bool is_at_home;

    // Players who were seen near him within the last seconds
    bool is_near(const Json& person) const;
    int allies() const { return allies_; }
    int enemies_but(const Json& roamer) const { return enemies_ - is_near(roamer); }

    Truth near_own_structure() const;  // found out when it is asked for

private:
    int allies_ = 0, enemies_ = 0;
    mutable std::optional<Truth> near_structure_;
};

// Coordinates of zero only say that nobody knows.
bool is_known_place(MapPoint point);

// Where a person of the battlefield was seen, at most that many seconds ago
std::optional<MapPoint> recently_seen_at(const Json& person, double seconds);

// Whether he can join a fight from afar
bool roam_reach_threat(const LivePlayer& player, const Json& person);

double lane_distance(std::string_view position, MapPoint point);  // how far it is to the lane's path

}
