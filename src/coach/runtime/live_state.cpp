/*
 * Defines the special members of CoachLiveState where ReminderEngineState is a complete type, as
 * its unique_ptr requires for deletion.
 */
#include "coach/runtime/live_state.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

CoachLiveState::CoachLiveState() : reminders(std::make_unique<ReminderEngineState>()) {}
CoachLiveState::CoachLiveState(CoachLiveState&&) noexcept = default;
CoachLiveState& CoachLiveState::operator=(CoachLiveState&&) noexcept = default;
CoachLiveState::~CoachLiveState() = default;

}
