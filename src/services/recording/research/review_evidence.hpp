#pragma once
#include <vector>
#include "base/core/async.hpp"
#include "services/recording/research/research_source.hpp"

namespace tarnivel::recording {

// The recordings of the match that provably are the asking account's and user's. Reads folders.
Result<std::vector<RecordedSession>> find_research_sessions(const ResearchRequest& request);

// What a review wants to know of a match: out of its recordings, and for states also out of its official timeline.
Result<Json> query_review_evidence(const Scope& scope, const ResearchRequest& request);

}
