#pragma once
#include "base/core/async.hpp"
#include "services/recording/research/research_request.hpp"

namespace tarnivel::recording {

// Which pictures of the match's video show the asked time, for those kinds of questions that begin with "visual_":
// "review_visual_source_v1". What it says is proved: the video is the one that was finished. Nobody looks at it here.
Result<Json> prepare_visual_scan_window(const Scope& scope, const ResearchRequest& request);

}
