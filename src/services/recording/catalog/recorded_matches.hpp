#pragma once
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::recording {

// The player's matches that can be looked back at, the latest first: what the match list has of each, and whether there
// is a video ("recordingAvailable"), only what happened ("telemetryOnly"), or no room for a video
// ("videoUnavailableReason"). Fails with "review_repository_unavailable". Reads files.
Result<Json> list_recorded_matches(const Scope& scope, std::string_view account_key, std::string_view user_scope_key);

}
