#pragma once
#include <optional>
#include <span>
#include <string_view>
#include "coach/advice/support_pilot.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/facts/strategic_trigger.hpp"

// Whether something in the match is worth a strategy from the backend, and what of it comes first
namespace tarnivel::coach {

// What the plan, the tasks and the status lights say at this moment
struct StrategyGrounds {
    const Json &live_policy_context, &coach_plan, &coach_session_profile;
    const Json& quest_state;
    const std::optional<StatusLightEntry>& status;
};

// A level that matters, a great monster that appears soon, or a plan that no longer holds
std::optional<StrategicTrigger> plan_strategic_trigger(const TickView& tick, const StrategyGrounds& grounds);

// The most important one among what the pilot has noticed in the last seconds and what was planned just now; nothing
// when the pilot can't advise on it.
std::optional<StrategicTrigger> choose_strategic_trigger(const TickView& tick,
                                                         std::span<const SupportPilotEvent> noticed,
                                                         std::optional<StrategicTrigger> planned);

}
