#pragma once
#include <cstdint>
#include <string>
#include "base/core/json.hpp"

// What everyone is told of the plan for the match, as "opening-brief-update"
namespace tarnivel::coach {

struct PlanPhase {
    std::string phase, role;
    double game_time = 0;
    std::uint64_t session = 0;  // MainlineMemory::session
};

// While there is no plan: it is "generating" or "unavailable".
Json build_pending_brief(const PlanPhase& plan, std::string_view status, std::uint64_t now_ms);

struct PlanTiming {
    std::uint64_t evidence_ready_ms = 0, request_started_ms = 0, response_received_ms = 0;
};
Json build_ready_brief(const PlanPhase& plan, const Json& answer, const PlanTiming& timing, std::uint64_t now_ms);

}
