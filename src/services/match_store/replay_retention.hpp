#pragma once
#include <cstdint>
#include <string>
#include "base/core/json.hpp"
#include "base/core/observers.hpp"

namespace tarnivel::match_store {

// Deletes replay clips that are older than 30 days, and the oldest beyond 20 GiB; never one that the player kept or
// that a stored review shows. Returns a report.
Result<Json> run_replay_artifact_retention();

// Hear of each account's game that has lost clips.
Observers<const std::string&, std::int64_t>& clips_cleaned_up();

}
