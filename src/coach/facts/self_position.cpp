/*
 * Finds the best available place for the player and estimates walking times. The sources are tried
 * from the most to the least exact: this moment's sighting, an estimate from his track, a sighting
 * of the last 15 seconds, and then a guess by role. The weaker sources add a Chinese phrase that
 * states the assumption.
 */
#include "coach/facts/self_position.hpp"
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/map_regions.hpp"

namespace tarnivel::coach {

namespace {

// The middle of the lane that the role plays in
std::optional<MapPoint> lane_middle(std::string_view lane) {
    if (lane == "top") return MapPoint{2500, 12300};
    if (lane == "mid") return MapPoint{7400, 7400};
    if (lane == "bot") return MapPoint{12300, 2500};
    return {};
}

// The pointer leads into the memory, so it holds as long as the entry for this champion stays
// there.
const ObservedTrack* track_of(const SightingsMemory& memory, const LivePlayer& player) {
    const auto found = memory.allies.find(player.champion);
    return found == memory.allies.end() ? nullptr : &found->second;
}

}

SelfPosition estimate_self_position(const Whereabouts& places, MatchRole role) {
    constexpr double recent = 15;
    const LivePlayer* me = places.match.me();
    if (!me || me->dead == true) return {};
    // The list of sightings is indexed by the player's place in the match and may be shorter than
    // that, hence the check.
    if (me->place < places.seen.size() && places.seen[me->place]) return {places.seen[me->place]->at, "observed", {}};

    const ObservedTrack* track = track_of(places.memory, *me);
    if (track)
        if (const auto estimate = tracked_position_estimate(*track, places.game_time))
            return {estimate->at, "memory", {}};
    // Without a track the age is -1, which fails the tests below just as a sighting from after
    // this moment does.
    const double age = track ? places.game_time - track->last.time : -1;
    if (age >= 0 && age <= recent) return {track->last.at, "recent", fmt::format("按你{:.0f}秒前的位置算", age)};

    // Beyond 15 seconds a laner is assumed to be back in the middle of his lane, even if an old
    // sighting exists. A jungler has no lane, so his last place is used at whatever age, with the
    // age and region named.
    if (role != MatchRole::jungle) {
        const std::string_view lane = role_lane_word(role).value_or("");
        if (const auto middle = lane_middle(lane))
            return {middle, "lane_midpoint", fmt::format("按你在{}算", lane_label_zh(lane))};
        return {};
    }
    // Written as a negation so that an age that isn't a number is refused too.
    if (!(age >= 0) || !std::isfinite(age)) return {};
    const std::string region = map_region_name(track->last.at, team_label(me->team));
    return {track->last.at, "last_seen", fmt::format("按你{:.0f}秒前在{}的位置算", age, region)};
}

std::optional<std::uint64_t> travel_seconds(const std::optional<MapPoint>& from, const std::optional<MapPoint>& to,
                                            std::optional<double> move_speed) {
    constexpr double slowest = 100;
    // Speeds below 100 or not finite give no answer, which also keeps the division away from zero.
    if (!from || !to || !move_speed || !(*move_speed >= slowest) || !std::isfinite(*move_speed)) return {};
    // The straight distance is stretched by the detour factor and the time rounded up: 8.2 seconds
    // become 9.
    return rounded_u64(std::ceil(distance(*from, *to) * detour / *move_speed));
}

}
