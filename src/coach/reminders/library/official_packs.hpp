#pragma once
#include <string_view>
#include "coach/reminders/library/library.hpp"

namespace tarnivel::coach {

// Gives a new user the program's own decks, one for each role, in "zh-CN" or "en-US", all switched on.
void seed_official_general_packs(ReminderLibrary& library, std::string_view locale);

}
