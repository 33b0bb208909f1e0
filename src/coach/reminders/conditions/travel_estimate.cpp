#include "coach/reminders/conditions/travel_estimate.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/map_places.hpp"

namespace tarnivel::coach {

namespace {

constexpr double detour = 1.15;  // nobody walks as the crow flies

// Known no longer ago than this
std::optional<double> age_within(const Json& record, double most) {
    const auto age = record["ageSec"].as_f64();
    return age && *age >= 0 && *age <= most ? age : std::nullopt;
}

class Walk {
public:
    Walk(MapPoint target, double speed) : target_(target), speed_(speed) {}
    double from(MapPoint start) const { return distance(start, target_) * detour / speed_; }

private:
    MapPoint target_;
    double speed_;
};

std::optional<TravelEstimate> of_living(const Walk& walk, const ConditionContext& context) {
    constexpr double current = 2, recent = 20, any_age = 1e9;
    const Json &now = context.reading("selfCurrentPosition"), &arrival = context.reading("selfArrivalPosition");
    const auto at = map_point_of(now);
    if (const auto age = age_within(now, current); age && at) return TravelEstimate{walk.from(*at), *age};

    const auto revived = age_within(context.reading("selfRevival"), any_age);
    const auto arrived_at = map_point_of(arrival);
    const auto arrived = age_within(arrival, recent);
    if (arrived && arrived_at && !(revived && *revived <= *arrived))
        return TravelEstimate{walk.from(*arrived_at), *arrived};
    if (!revived) return {};
    // Somewhere on the way from the fountain, unless he must have arrived
    const double whole_way = walk.from(team_fountain(context.player.team));
    return whole_way >= *revived ? std::optional(TravelEstimate{whole_way, 0}) : std::nullopt;
}

}

std::optional<MapPoint> travel_target(std::string_view target) {
    if (target == "top") return MapPoint{2600, 12200};
    if (target == "mid") return MapPoint{7400, 7400};
    if (target == "bot") return MapPoint{12200, 2600};
    return objective_pit_position(target);
}

std::optional<TravelEstimate> self_travel_estimate(std::string_view target, const ConditionContext& context) {
    constexpr double longest_respawn = 120;
    const Json& player = context.player.entry;
    const auto to = travel_target(target);
    const auto dead = player["isDead"].as_bool();
    if (!to || !dead || player["observed"]["isDead"].as_bool() == false) return {};
    const Walk walk(*to, active_player_move_speed(context.pass.snapshot));
    if (!*dead) return of_living(walk, context);
    const auto respawn = player["respawnTimer"].as_f64();
    if (!respawn || !(*respawn >= 0 && *respawn <= longest_respawn)) return {};
    return TravelEstimate{*respawn + walk.from(team_fountain(context.player.team)), 0};
}

}
