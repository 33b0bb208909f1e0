#pragma once
#include <cstddef>
#include <limits>
#include <vector>
#include "services/recording/lookup/recorded_sessions.hpp"

namespace tarnivel::recording {

// What the recordings of a match have kept of it, in the order of the match; the last ones where there are more. In the
// compact form, which stays in memory for the next who asks.
std::vector<Json> find_live_client_samples(const RecordedMatch& match,
                                           std::size_t limit = std::numeric_limits<std::size_t>::max());
std::vector<Json> live_client_samples_for_game(std::int64_t game_id, std::size_t limit);  // of who is there now
std::vector<Json> runtime_decision_event_sources(std::int64_t game_id, std::size_t limit);

// What the coach showed in a match, sample by sample, and what that proves: "recording_review_runtime_summary_v1"
Json recording_review_runtime_summary(std::int64_t game_id);

}
