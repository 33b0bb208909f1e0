#pragma once
#include <optional>
#include "base/game/map_geometry.hpp"

// Where a champion was seen on the minimap, and where he has probably gone since. Times are game seconds.
namespace tarnivel::coach {

struct MapSample {
    double time = 0;
    MapPoint at;
};

struct ObservedTrack {
    std::optional<MapSample> previous;
    MapSample last;
};

struct TrackedPosition {
    MapPoint at;
    double age = 0;
    bool is_estimated = false;
};
// Between the two samples, or a little on from the last; none when that would be a guess.
std::optional<TrackedPosition> tracked_position_estimate(const ObservedTrack& track, double time);
// The same, else where he was seen last, up to a minute ago
std::optional<TrackedPosition> arrival_position_estimate(const ObservedTrack& track, double time);

}
