/*
 * Estimates a player's place from his last two samples: on the line between them, or walking on at
 * the same pace for up to 5 seconds. For arrivals, the last known place serves for up to a minute
 * when that gives nothing.
 */
#include "coach/facts/observed_track.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::coach {

namespace {

constexpr double longest_gap = 5, fastest = 450;  // nobody runs faster for long: he has recalled or flashed

// The way from the sample before to the last one in a second, if he can have walked it
std::optional<MapPoint> pace_of(const ObservedTrack& track) {
    if (!track.previous) return {};
    const double gap = track.last.time - track.previous->time;
    const MapPoint from = track.previous->at, to = track.last.at;
    // Over a gap of 2 seconds at most 900 units pass as walking.
    if (!(gap > 0 && gap <= longest_gap) || distance(from, to) > fastest * gap) return {};
    return MapPoint{(to.x - from.x) / gap, (to.y - from.y) / gap};
}

}

std::optional<TrackedPosition> tracked_position_estimate(const ObservedTrack& track, double time) {
    if (!(time >= 0) || !std::isfinite(time)) return {};
    const auto pace = pace_of(track);
    const double age = time - track.last.time;
    const MapPoint last = track.last.at;
    // The age is zero or negative here, so this steps back from the last sample: a pace of 100 and
    // an age of -1 give 100 less.
    if (pace && age <= 0 && time >= track.previous->time)
        return TrackedPosition{{last.x + pace->x * age, last.y + pace->y * age}, 0, age < 0};
    if (!(age >= 0 && age <= longest_gap)) return {};
    // Without a believable pace he is taken to stand still.
    const MapPoint step = pace.value_or(MapPoint{});
    return TrackedPosition{
        {std::clamp(last.x + step.x * age, 0.0, map_extent), std::clamp(last.y + step.y * age, 0.0, map_extent)},
        age,
        age > 0};
}

std::optional<TrackedPosition> arrival_position_estimate(const ObservedTrack& track, double time) {
    constexpr double longest_age = 60;
    if (auto estimate = tracked_position_estimate(track, time)) return estimate;
    const double age = time - track.last.time;
    return age >= 0 && age <= longest_age ? std::optional(TrackedPosition{track.last.at, age, true}) : std::nullopt;
}

}
