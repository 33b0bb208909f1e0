#pragma once
#include <filesystem>
#include <span>
#include "base/core/json.hpp"
#include "services/recording/research/research_request.hpp"

namespace tarnivel::recording {

// One recording of a match, and what its manifest says of it
struct RecordedSession {
    std::filesystem::path folder;
    Json manifest;
};

// What the recordings of a match hold of what is asked: "evidence", how well they cover it, and what they don't know.
Result<Json> query_recorded_evidence(std::span<const RecordedSession> sessions, const ResearchRequest& request);

}
