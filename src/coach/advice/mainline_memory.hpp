#pragma once
#include <cstdint>
#include <string>
#include "coach/advice/plan_requests.hpp"
#include "coach/advice/teaching_state.hpp"

namespace tarnivel::coach {

// A plan belongs to one match, player and line-up: to one session, as mainline_session_gate() begins it. The plan
// itself is kept with what else was told of the match: services/bridge/match_documents.hpp.
struct MainlineMemory {
    std::string identity;
    std::uint64_t session = 0;  // grows with every new identity
    // For who asked in a session and comes back with the answer
    bool is_current(std::uint64_t asked_in) const { return !identity.empty() && session == asked_in; }

    std::uint64_t evidence_ready_at_ms = 0;  // when the session began, or a keystone was seen to be another one
    Json recorded_keystones;                 // that the accepted plan for the opening rests on: `ally` and `enemy`
    bool keystone_changed = false;           // one of them is another one in the game
    Json opening_facts;                      // what the plan's opening says, for the card about it
    std::string phase;                       // as it was last told: "opening", "mid" or "late"
    PlanRequests requests;
    TeachingState teaching;
};

}
