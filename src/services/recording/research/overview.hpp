#pragma once
#include <map>
#include "services/recording/research/coverage.hpp"

namespace tarnivel::recording {

// A match minute by minute, out of all its recordings: what happened in one is joined with what happened in another.
class OverviewMinutes {
public:
    // The states are those of all recordings, by time.
    OverviewMinutes(TimeWindow window, std::span<const IndexedRecord> states) : window_(window), states_(states) {}
    void add(const ResearchSource& source, const Json& minutes);
    Json::Items take();  // with the minutes between them of which nothing is known

private:
    void add_states(const Json& minute, Json& bucket);

    const TimeWindow window_;
    const std::span<const IndexedRecord> states_;
    std::map<std::uint64_t, Json> buckets_;
    std::map<std::uint64_t, std::pair<std::uint64_t, std::uint64_t>> known_states_;  // first and last of each minute
};

}
