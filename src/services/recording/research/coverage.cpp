/*
 * Turns time-stamped records into stretches of covered time. runs_of joins neighbours into runs;
 * sampled_state_coverage cuts these to a window and lists the gaps, while event_coverage only
 * lists the runs. Both rely on entries that come in order of time.
 */
#include "services/recording/research/coverage.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"

namespace tarnivel::recording {

namespace {

struct Run {
    std::uint64_t start_ms = 0, end_ms = 0;
    std::string_view segment;
};

// A run goes on while the segment stays the same and the step is at most longest_step_ms. Times
// 1000, 5000 and 12000 in one segment give the runs 1000-5000 and 12000-12000, since 12000 is more
// than 6000 past 5000.
std::vector<Run> runs_of(std::span<const IndexedRecord> entries) {
    std::vector<Run> runs;
    for (const IndexedRecord& entry : entries) {
        const bool goes_on = !runs.empty() && runs.back().segment == entry.segment &&
                             entry.time_ms <= runs.back().end_ms + longest_step_ms;
        if (goes_on)
            runs.back().end_ms = entry.time_ms;
        else
            runs.push_back({entry.time_ms, entry.time_ms, entry.segment});
    }
    return runs;
}

Json interval(std::uint64_t start_ms, std::uint64_t end_ms) {
    return Json::object({{"start_ms", start_ms}, {"end_ms", end_ms}});
}

Json covered(std::uint64_t start_ms, std::uint64_t end_ms, std::string_view segment) {
    constexpr std::size_t length = 16;  // enough to tell segments apart
    Json found = interval(start_ms, end_ms);
    found.set("segment", sha256_hex(segment).substr(0, length));
    return found;
}

}

// With those runs and a window of 0-20000, the missing stretches are 0-1000, 5000-12000 and
// 12000-20000.
SampledCoverage sampled_state_coverage(std::span<const IndexedRecord> entries, const TimeWindow& window) {
    SampledCoverage coverage;
    std::uint64_t known_until = window.start_ms;
    for (const Run& run : runs_of(entries)) {
        if (run.end_ms < window.start_ms || run.start_ms > window.end_ms) continue;
        const std::uint64_t start = std::max(run.start_ms, window.start_ms), end = std::min(run.end_ms, window.end_ms);
        if (start > known_until) coverage.missing.push(interval(known_until, start));
        // Runs of different segments may overlap, and a shorter later one must not move this back.
        known_until = std::max(known_until, end);
        coverage.covered.push(covered(start, end, run.segment));
    }
    if (known_until < window.end_ms) coverage.missing.push(interval(known_until, window.end_ms));
    return coverage;
}

Json event_coverage(std::span<const IndexedRecord> entries) {
    Json found = Json::array();
    for (const Run& run : runs_of(entries)) found.push(covered(run.start_ms, run.end_ms, run.segment));
    return found;
}

}
