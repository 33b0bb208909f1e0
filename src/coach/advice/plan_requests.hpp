#pragma once
#include <map>
#include <set>
#include "coach/advice/economy_swings.hpp"
#include "coach/advice/opening_brief.hpp"
#include "coach/advice/runtime_power.hpp"

// When the backend is asked for a plan: once for each phase of the match, and again when the match turns or when a
// champion turns out to have other runes than the plan for the opening was made for.
namespace tarnivel::coach {

struct MainlineMemory;

// What was asked in one session
struct PlanRequests {
    std::map<std::string, std::uint64_t, std::less<>> blocked_until_ms;  // by mainline_phase_key()
    std::string completed_phase, queued_phase;
    std::uint64_t queued_at_ms = 0;
    bool in_flight = false;                         // there is one request at a time
    std::set<std::string, std::less<>> used_turns;  // that a plan was made for
    bool is_blocked(std::string_view phase, std::uint64_t now_ms) const;
};

// How the match goes, from one session to the next
struct MatchTurns {
    std::vector<EconomySample> economy;
    TurningPointCandidate candidate;
    std::string asked_for;  // the last turn that a plan was asked for
    std::uint64_t asked_at_ms = 0;
};

struct PlanRequest {
    PlanPhase plan;
    std::string turn;        // that it is about; empty for the phase's own plan
    bool is_forced = false;  // it is made once, whatever comes of it
};

// Both mark the request as under way when it is time for one.
struct PlanStep {
    enum class Kind : std::uint8_t { wait, look_for_turn, ask } kind = Kind::wait;
    bool is_forced = false;
};
PlanStep next_plan_step(MainlineMemory& mainline, std::string_view phase, const Json& keystones, std::uint64_t now_ms);
bool admit_turn(PlanRequests& requests, MatchTurns& turns, std::string_view phase, const std::string& turn,
                std::uint64_t now_ms);

void settle_plan_request(PlanRequests& requests, const PlanRequest& request, bool is_successful);

}
