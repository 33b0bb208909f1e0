#pragma once
#include "services/recording/research/recorded_evidence.hpp"

// Indexing a file takes as long as reading it, so an index is kept for as long as its file stays the same.
namespace tarnivel::recording {

// For reviews: in the match database
RecordIndexes stored_record_indexes(const Scope& scope, const ResearchRequest& request);

// For looking through a match, minute by minute: in memory, those of the last match that somebody looked at
RecordIndexes remembered_record_indexes(const Scope& scope, const ResearchRequest& request);
void forget_record_indexes();

}
