#pragma once
#include <cstdint>
#include <vector>
#include "services/match_history/bound_account.hpp"

namespace tarnivel::match_history {

// Finished matches that were just read or fetched, newest first: others may learn something from them.
struct SeenMatches {
    BoundAccount account;
    std::vector<std::int64_t> game_ids;  // at most 100
};

}
