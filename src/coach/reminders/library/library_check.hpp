#pragma once
#include "coach/reminders/library/library.hpp"

namespace tarnivel::coach {

// What every library must pass before it is stored or used. Fails with the code of the first fault.
Result<> validate_reminder_library(const ReminderLibrary& library);

// It holds for one match only, or carries marks of one.
bool is_temporary_rule(const Json& rule);

}
