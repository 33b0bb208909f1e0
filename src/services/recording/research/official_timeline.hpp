#pragma once
#include "services/recording/research/research_request.hpp"

namespace tarnivel::recording {

// The player's states in the official timeline of the match, one for each of its moments within the query
struct OfficialTimelineEvidence {
    Json::Items items;  // by time
    std::size_t record_count = 0;
    Json reason_counts = Json::object();  // of what was left out
};
Result<OfficialTimelineEvidence> official_timeline_evidence(const ResearchRequest& request, const Json& match,
                                                            const Json& timeline);

// Adds them to what the recordings have answered, or why there are none. Reads the match database.
void merge_official_timeline(Json& result, const ResearchRequest& request);

}
