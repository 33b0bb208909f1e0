#pragma once
#include <string_view>
#include "coach/reminder_review/reviewed_match.hpp"

namespace tarnivel::coach {

struct OfficialRecord {
    Json timeline, match_detail;  // null when nobody has them
    std::string_view source;      // of the timeline
};

// Whether the record is of a usual match that was played to its end
bool is_formal_match(const Json& match_detail);

// Where the player and others of his team died in the enemy's base while the enemies came back to life, although they
// had been more: {ready, reason, candidates, occurrences, …}
Json build_official_evidence(const ReviewedMatch& match, std::string_view account, const OfficialRecord& record);

}
