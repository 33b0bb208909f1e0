#pragma once
#include <functional>
#include <memory>
#include <span>
#include "base/core/async.hpp"
#include "services/recording/research/record_index.hpp"

// What the recordings of a match hold of what is asked: "review_evidence_result_v1", with an honest account of what is
// missing.
namespace tarnivel::recording {

using RecordIndexes = std::function<Result<std::shared_ptr<const RecordIndex>>(
    const RecordedSession& session, const ResearchSource& source, const std::filesystem::path& file)>;

// Fails when a file changes while it is read: then nothing that was read proves anything.
Result<Json> query_recorded_evidence(const Scope& scope, std::span<const RecordedSession> sessions,
                                     const ResearchRequest& request, const RecordIndexes& indexes);

// Sums up the "reason_counts" of all sources.
void aggregate_reason_counts(Json& result);

}
