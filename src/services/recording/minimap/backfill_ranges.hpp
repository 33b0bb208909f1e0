#pragma once
#include <cstdint>
#include <span>
#include <vector>
#include "base/core/json.hpp"

// Which parts of a match nobody saw the minimap of. All times are milliseconds of the game; ranges include their ends.
namespace tarnivel::recording {

struct GameRange {
    std::int64_t start_ms = 0, end_ms = 0;
    bool operator==(const GameRange&) const = default;
};

struct SampleTime {
    std::int64_t time_ms = 0;
    bool has_minimap = false;  // places were known at that moment
};
std::vector<SampleTime> backfill_sample_times(std::span<const Json> samples, GameRange window);  // in their order

// The moments at which a review's track shows somebody
std::vector<std::int64_t> backfill_track_frame_times(const Json& review_track);

std::vector<GameRange> minimap_missing_ranges(std::span<const SampleTime> samples,
                                              std::span<const std::int64_t> frame_times, GameRange window);

}
