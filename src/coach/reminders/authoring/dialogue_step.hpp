#pragma once
#include "coach/reminders/authoring/authoring_state.hpp"

namespace tarnivel::coach {

// Everything that the player says or presses while a reminder is being made: he confirms, cancels, answers, changes
// something or begins another one. "handled" is false when it was about something else.
TurnResult continue_reminder_dialogue(AuthoringState& state, const AuthoringTurn& turn);

}
