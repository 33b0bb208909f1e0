#pragma once
#include "services/lcu/inspector/player_data.hpp"
#include "services/lcu/inspector/season_history.hpp"
#include "services/lcu/inspector/shared_work.hpp"

namespace tarnivel::lcu {

// What all look-ups of the player inspector share. Each part has its own lock, and none is held while something waits.
struct InspectorWork {
    Semaphore requests{4};  // at once, for all players and purposes together
    Semaphore season_scans{2};

    Claims refreshes;
    SharedLoads<LoadedPlayer> loads;
    Guarded<PlayerResultCache> results;

    Claims season_fetches;
    Guarded<SeasonResultCache> season_results;
    std::mutex season_stores;  // one after the other
};

}
