#pragma once
#include <cstdint>
#include "base/core/json.hpp"
#include "services/recording/research/research_request.hpp"
#include "services/recording/research/research_source.hpp"

namespace tarnivel::recording {

// What may be shown of a record: bounded, and without names, accounts and places on the disk
Json project_research_record(const Json& record, const ResearchSource& source, std::uint64_t time_ms,
                             std::uint64_t sequence);
bool is_private_member(std::string_view key);  // however its words are joined

// Whether a record is still of that match and account
bool record_matches_request(const Json& record, const ResearchRequest& request);

}
