/*
 * Declares how reports of the enemy jungler become sightings, and the trimming that the tracker's
 * lists share.
 */
#pragma once
#include "coach/jungle/jungler_tracking.hpp"

namespace tarnivel::coach {

// What he has by the scoreboard
struct JunglerProgress {
    std::optional<std::int64_t> creep_score, level;
};
JunglerProgress jungler_progress(const Json& player);

void record_enemy_jungle_sighting(EnemyJungleTrackingState& state, const Json& report,
                                  const JunglerTrackingMoment& moment, const JunglerProgress& progress);

// Drops from the front, so entries must be appended oldest first.
template <class T>
void keep_newest(std::vector<T>& list, std::size_t count) {
    if (list.size() > count) list.erase(list.begin(), list.end() - static_cast<std::ptrdiff_t>(count));
}

}
