#pragma once
#include <optional>
#include <string>
#include "base/core/result.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// The lesson as it is told in the running match: coach/advice/teaching_narration.hpp with what is known at the moment.
namespace tarnivel::coach {

// The next part, for the overlay to speak; or why there is none.
Result<Json> speak_mainline_narration(const CoachServices& services, GuardedLiveState& live, const Json& request);

// Whether a part may still be spoken; and whether one that began on the loading screen may go on.
bool mainline_narration_current(const CoachServices& services, const GuardedLiveState& live, const Json& narration);
bool loading_narration_current(const CoachServices& services, const GuardedLiveState& live, const Json& narration);

// For questions about the opening: the lesson's card (null) and its text for this level, if the player has lessons.
Json mainline_opening_card(const CoachServices& services, const GuardedLiveState& live, const LiveMatch& match,
                           double game_time);
std::optional<std::string> mainline_native_role_card(const CoachServices& services, const GuardedLiveState& live,
                                                     const LiveMatch& match, double game_time);

}
