#pragma once
#include <cstdint>
#include <vector>
#include "base/core/clock.hpp"
#include "base/core/shared_json.hpp"

namespace tarnivel::bridge {

// What pages, local clients and the backend have told about the match that is being prepared or played: an area of the
// bridge's state.
struct MatchDocuments {
    SharedJson coach_plan, coach_session_profile;  // large, and looked into all the time
    std::vector<Json> coach_notes;
    Json quest_progress;
    Json opening_brief;  // the plan that the pages show, or what has become of it
    Json quest_brief;    // what his tasks are about, which pages are told once
    TimePoint quest_brief_told_at{};
    Json runtime_evidence;
    std::uint64_t runtime_evidence_received_at_ms = 0;
};

}
