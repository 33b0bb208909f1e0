/*
 * Estimates the seconds of walking to a named target, starting from the best position known. A
 * dead player waits out his respawn and then walks from the fountain. For a living one `of_living`
 * tries his current position, then his last arrival, then the fountain he revived at, and gives
 * nothing when none of them still holds.
 */
#include "coach/reminders/conditions/travel_estimate.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/map_places.hpp"

namespace tarnivel::coach {

namespace {

// Stretches the straight line: 3400 units at speed 340 take 3400 * 1.15 / 340 = 11.5 seconds.
constexpr double detour = 1.15;  // nobody walks as the crow flies

// Known no longer ago than this
std::optional<double> age_within(const Json& record, double most) {
    // A record without an age, or with a negative one, counts as unknown.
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
    // An arrival is void once he has revived since: arrived 15 seconds ago but revived 10 seconds
    // ago, he started again from the fountain.
    const auto arrived = age_within(arrival, recent);
    if (arrived && arrived_at && !(revived && *revived <= *arrived))
        return TravelEstimate{walk.from(*arrived_at), *arrived};
    if (!revived) return {};
    // Somewhere on the way from the fountain, unless he must have arrived
    const double whole_way = walk.from(team_fountain(context.player.team));
    // The full walk is given, without taking off the time since revival. With a walk of 30 seconds
    // and a revival 12 seconds ago the answer is 30; after more than 30 seconds there is none.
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
    const LivePlayer& me = context.player.me;
    const auto to = travel_target(target);
    if (!to || !me.dead) return {};
    const Walk walk(*to, context.pass.match.own.steady_speed());
    if (!*me.dead) return of_living(walk, context);
    // An unknown or overlong respawn time gives no estimate.
    if (!me.respawns_in || *me.respawns_in > longest_respawn) return {};
    return TravelEstimate{*me.respawns_in + walk.from(team_fountain(context.player.team)), 0};
}

}
