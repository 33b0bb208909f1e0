#pragma once
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Makes an overview ("review_evidence_result_v1") a strip to navigate by: one item for each minute that the recordings
// reach, from the first to the last, and gaps only where they lie between.
void apply_overview_minute_buckets(Json& result);

}
