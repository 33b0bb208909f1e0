#pragma once
#include <cstdint>
#include "base/core/async.hpp"
#include "coach/advice/opening_brief.hpp"
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// What the backend said when it was asked for a plan
struct PlanReply {
    Result<Json> answer;  // null when it makes no plans of this kind at present
    PlanTiming timing = {};
    std::uint64_t blocked_until_ms = 0;  // nobody need ask before, for this kind of phase and in this match
};
inline constexpr std::uint64_t blocked_for_good = UINT64_MAX, blocked_for_ms = 30'000;

PlanReply request_plan(const CoachServices& services, const Scope& scope, const PlanPhase& plan, Json payload);

}
