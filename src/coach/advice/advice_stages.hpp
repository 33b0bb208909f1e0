#pragma once
#include <string_view>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"

// The stages of a tick that ask the backend for advice
namespace tarnivel::coach {

void run_teamfight_profile_stage(const CoachServices& services, const TickView& tick);
void plan_level_strategies(const CoachServices& services, const TickView& tick);

// What the backend teaches for the opening of this match
Result<Json> request_opening_teaching(const CoachServices& services, const Scope& scope, const Json& client_context);
Json speak_lineup_overview(const Json& line_up);  // null when there is nothing to tell
void deliver_opening_brief(const CoachServices& services, const Json& brief);
// What the player's opponent is doing while the plan is being told; null when there is nothing new.
Json next_teaching_signal(const CoachServices& services, const TickView& tick);

// The backend's answer to a realtime tip request, as text; fails with the request's error.
Result<std::string> request_realtime_tip(const CoachServices& services, const Scope& scope, const Json& payload);
// Tries a decision that the backend proposes to a support, and tells the backend what became of it.
void follow_support_decision_pilot(const CoachServices& services, const Json& tip, std::uint64_t observed_ms);

}
