/*
 * Lays the player's place on the path of the lane and compares it with the place of the wave on
 * that same path. The reading decides first whether there is a wave to push at all; project then
 * supplies the distances.
 */
#include "coach/facts/lane_front.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// How far a point lies from a way, and how far along the way the nearest point of it is
struct Projection {
    double off = 0, along = 0, length = 0;
};
Projection project(std::span<const MapPoint> way, MapPoint at) {
    std::optional<Projection> best;
    double passed = 0;
    for (std::size_t i = 1; i < way.size(); ++i) {
        const MapPoint from = way[i - 1], to = way[i];
        const double dx = to.x - from.x, dy = to.y - from.y, length = std::hypot(dx, dy);
        if (length == 0) continue;
        // Clamped, so that a place beyond an end of the segment is measured from that end and not
        // from the line drawn further.
        const double part = std::clamp(((at.x - from.x) * dx + (at.y - from.y) * dy) / (length * length), 0.0, 1.0);
        const double off = distance(at, {from.x + part * dx, from.y + part * dy});
        if (!best || off < best->off) best = Projection{.off = off, .along = passed + part * length};
        passed += length;
    }
    Projection result = best.value_or(Projection());
    result.length = passed;
    return result;
}

}

bool stands_at_wave(const Json& evidence, const LaneOfTeam& lane, const LaneWaveReading& reading, MapPoint at,
                    double age) {
    constexpr double longest_age = 6, widest = 1500, farthest = 2500;
    const auto way = lane_path(lane.lane);
    // Written as a negated range, the age test also turns away a value that isn't a number.
    if (way.empty() || !is_side(lane.team) || !is_on_map(at) || !(age >= 0 && age <= longest_age) ||
        !reading.is_available || !one_of(reading.push, {"enemy", "even"}))
        return false;
    // The enemy's front is preferred; the meeting point only stands in when that can't be read.
    const auto front = evidence::unit_fraction(wave_sample(evidence, lane)["enemy_front"]);
    const auto from_home = front ? front : reading.meet;
    if (!from_home) return false;
    // Progress along a lane begins and ends at the turrets of the bases.
    const Projection place = project(way.subspan(1, way.size() - 2), at);
    // The reading counts from the player's own base, the path from that of ORDER, so 0.3 for CHAOS
    // lies at 0.7 of the length.
    const double wave = (lane.team == "ORDER" ? *from_home : 1 - *from_home) * place.length;
    // The distance off the path and the one along it share a limit: 1000 and 1400 pass, 1000 and
    // 1600 don't.
    return place.off <= widest && place.off + std::abs(place.along - wave) <= farthest;
}

}
