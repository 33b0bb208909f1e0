#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "coach/advice/plan_requests.hpp"

namespace tarnivel::coach {

// The plan for the opening is asked for at most three times in a match, ten seconds apart.
struct OpeningRequestGate {
    bool in_flight = false;
    std::uint8_t attempts = 0;
    std::uint64_t next_allowed_ms = 0;
    Json result;  // null until one arrives
};
bool opening_request_gate(OpeningRequestGate& gate, std::uint64_t now_ms);

// What is told of the plan on the loading screen and in the first minutes
struct TeachingState {
    bool active = false;
    Json last_payload;
    std::uint64_t last_payload_at_ms = 0;
    std::string last_key;
    Json brief;  // the last item told; null when there is none
};
// Tells the pages that the match is loading, once in five seconds; null otherwise.
Json teaching_loading_signal(TeachingState& state, std::uint64_t now_ms);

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
    OpeningRequestGate opening;
    TeachingState teaching;
    std::optional<std::int64_t> narrated_game;  // whose line-up has been told
};

}
