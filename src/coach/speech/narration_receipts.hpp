#pragma once
#include "base/core/json.hpp"

// How long the plan's narration was heard: windows report each part that they have played.
namespace tarnivel::coach {

double narration_played_ms_total(const Json& receipts);
double narration_replayed_ms_total(const Json& entries);  // but for what was heard again in the review

}
