#pragma once
#include "services/recording/lookup/recorded_sessions.hpp"

namespace tarnivel::recording {

// What the recordings of a match have for a review of it: of the one that shows most, which files are there and its
// scenes, with addresses that pages may load; of all, from when to when they reach. Reads files.
Json recorded_match_artifacts(const RecordedMatch& match);

}
