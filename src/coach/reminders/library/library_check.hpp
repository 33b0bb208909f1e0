#pragma once
#include "coach/reminders/library/library.hpp"

namespace tarnivel::coach {

// What every library must pass before it is stored or used. Fails with the code of the first fault.
Result<> validate_reminder_library(const ReminderLibrary& library);

}
