#pragma once
#include "base/core/json.hpp"

namespace tarnivel::match_store {

// Deletes replay clips that are older than 30 days, and the oldest beyond 20 GiB; never one that the player kept or
// that a stored review shows. Returns a report.
Result<Json> run_replay_artifact_retention();

}
