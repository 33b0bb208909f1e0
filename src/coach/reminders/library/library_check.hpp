#pragma once
#include "coach/reminders/library/library.hpp"

namespace tarnivel::coach {

// What every library must pass before it is stored or used. Fails with the code of the first fault.
Result<> validate_reminder_library(const ReminderLibrary& library);

bool is_rank_preset(std::string_view name);
bool is_teaching_card_id(std::string_view id);  // of one of the program's own lessons

// It holds for one match only, or carries marks of one.
bool is_temporary_rule(const Json& rule);

}
