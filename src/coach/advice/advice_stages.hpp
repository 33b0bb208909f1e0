#pragma once
#include <string_view>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"

// The stages of a tick that ask the backend for advice
namespace tarnivel::coach {

void run_teamfight_profile_stage(const CoachServices& services, const TickView& tick);
void plan_level_strategies(const CoachServices& services, const TickView& tick);

// The backend's answer to a realtime tip request, as text; fails with the request's error.
Result<std::string> request_realtime_tip(const CoachServices& services, const Scope& scope, const Json& payload);
// Tries a decision that the backend proposes to a support, and tells the backend what became of it.
void follow_support_decision_pilot(const CoachServices& services, const Json& tip, std::uint64_t observed_ms);

}
