#pragma once
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>
#include "coach/facts/champion_tracker/estimate.hpp"
#include "coach/facts/champion_tracker/tracked_match.hpp"

// Another way to decide which estimates may be relied on: every icon that could be a champion is scored, and a doubtful
// one must be seen in two frames. The calibration can switch it on.
namespace tarnivel::coach {

// What is remembered of one champion
struct FusionEntry {
    struct Streak {  // a doubtful icon that is seen again and again
        MapPoint at;
        std::uint64_t observed_ms = 0;
        std::uint32_t count = 0;
    };
    std::optional<Streak> streak;
    std::optional<TrackedChampionEstimate> stored;
    ChampionLife life = ChampionLife::unknown;
};
using FusionState = std::map<std::pair<std::string, std::string>, FusionEntry>;  // by champion and team

bool fusion_is_enabled(const Json& calibration);
std::vector<TrackedChampionEstimate> fuse_tracker_evidence(FusionState& state, const TrackedMatch& match,
                                                           std::span<const TrackedChampionEstimate> candidates,
                                                           const Json& calibration);

}
