#pragma once
#include <cstdint>
#include <optional>
#include "base/game/live_match.hpp"
#include "coach/context/objective_evidence.hpp"

namespace tarnivel::coach {

// What has happened to the great monsters so far. Times are game seconds.
struct LiveRosterContext {
    struct Kills {
        std::uint64_t count = 0;
        std::optional<double> last;
    };
    Kills dragons, barons, heralds, grubs;
    std::uint64_t own_dragons = 0, other_dragons = 0;  // without those that nobody known has killed

    double next_dragon_sec() const;  // when it appears
    ObjectiveCounters counters() const;
};

LiveRosterContext build_live_roster_context(const LiveMatch& match);

}
