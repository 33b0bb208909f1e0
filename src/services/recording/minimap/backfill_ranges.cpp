/*
 * Works out which stretches of a match still lack minimap positions. Samples and track frames are
 * first reduced to times, each time is widened to the interval it speaks for, and one sweep over
 * the sorted intervals collects what lies between them inside the window. Samples that are dense
 * enough by themselves end the work early with no gaps at all.
 */
#include "services/recording/minimap/backfill_ranges.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel::recording {

namespace {

// A sample speaks for the time halfway to its neighbours, and for two seconds at most.
std::vector<GameRange> minimap_covered_intervals(std::span<const SampleTime> samples,
                                                 std::span<const std::int64_t> frame_times) {
    constexpr std::int64_t sample_reach_ms = 2000, frame_reach_ms = 375;
    std::vector<GameRange> covered;
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const std::int64_t time = samples[i].time_ms;
        // A sample without the minimap covers nothing itself but still limits its neighbours. With
        // positions at 10000 and 13000 and none at 11000, the covered ranges are 8000 to 10500 and
        // 12000 to 15000. The midpoints are only right if the samples are sorted by time.
        if (!samples[i].has_minimap) continue;
        GameRange range{time - sample_reach_ms, time + sample_reach_ms};
        if (i > 0) range.start_ms = std::max(range.start_ms, (samples[i - 1].time_ms + time) / 2);
        if (i + 1 < samples.size()) range.end_ms = std::min(range.end_ms, (time + samples[i + 1].time_ms) / 2);
        covered.push_back(range);
    }
    for (const std::int64_t time : frame_times) covered.push_back({time - frame_reach_ms, time + frame_reach_ms});
    std::ranges::sort(covered, {}, [](const GameRange& range) { return std::pair(range.start_ms, range.end_ms); });
    return covered;
}

// More lenient than the intervals: samples 5000 ms apart would leave 999 ms uncovered between
// their reaches, yet pass here. A single sample without the minimap ends this leniency for the
// whole window.
bool cover_all(std::span<const SampleTime> samples, GameRange window) {
    constexpr std::int64_t longest_edge_ms = 4000, longest_gap_ms = 6000;
    const auto gap = [](const SampleTime& a, const SampleTime& b) { return b.time_ms - a.time_ms > longest_gap_ms; };
    return !samples.empty() && samples.front().time_ms - window.start_ms <= longest_edge_ms &&
           window.end_ms - samples.back().time_ms <= longest_edge_ms &&
           std::ranges::all_of(samples, &SampleTime::has_minimap) &&
           std::ranges::adjacent_find(samples, gap) == samples.end();
}

}

std::vector<SampleTime> backfill_sample_times(std::span<const Json> samples, GameRange window) {
    std::vector<SampleTime> times;
    for (const Json& sample : samples) {
        const auto seconds = sample["gameTime"].as_f64();
        if (!seconds) continue;
        const std::int64_t time = rounded_i64(*seconds * 1000);
        if (time >= window.start_ms && time <= window.end_ms)
            times.push_back({time, sample["capabilities"]["minimapCoordinates"].as_bool() == true});
    }
    // Both the midpoints and the gap check compare neighbours, so they depend on this order.
    std::ranges::stable_sort(times, {}, &SampleTime::time_ms);
    return times;
}

std::vector<std::int64_t> backfill_track_frame_times(const Json& review_track) {
    std::vector<std::int64_t> times;
    // A frame holds its time at 0 and a list at 3; frames with an empty list are left out and so
    // do not count as covered.
    for (const Json& segment : review_track["segments"].items())
        for (const Json& frame : segment["frames"].items())
            if (const auto time = frame[0].as_i64(); time && !frame[3].items().empty()) times.push_back(*time);
    return times;
}

std::vector<GameRange> minimap_missing_ranges(std::span<const SampleTime> samples,
                                              std::span<const std::int64_t> frame_times, GameRange window) {
    if (cover_all(samples, window)) return {};
    std::vector<GameRange> missing;
    // Everything in the window before this moment is either covered or already listed as missing.
    std::int64_t from = window.start_ms;
    for (const GameRange& covered : minimap_covered_intervals(samples, frame_times)) {
        if (from > window.end_ms || covered.start_ms > window.end_ms) break;
        // An interval that ends inside what was already passed must not move the start back.
        if (covered.end_ms < from) continue;
        // Ranges include their ends, hence the steps of one. In a window from 8000 to 15000,
        // intervals of 8000 to 10500 and 12000 to 15000 leave 10501 to 11999.
        if (from < covered.start_ms) missing.push_back({from, covered.start_ms - 1});
        from = covered.end_ms + 1;
    }
    if (from <= window.end_ms) missing.push_back({from, window.end_ms});
    return missing;
}

}
