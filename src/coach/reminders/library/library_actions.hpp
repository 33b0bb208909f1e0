#pragma once
#include "coach/reminders/library/library.hpp"

namespace tarnivel::coach {

// What a page does to the library by name (`action`): plans, what is marked and chosen in them, and lessons about
// champions. When it fails, the library may be changed in part; the caller throws it away.
Result<> apply_library_action(ReminderLibrary& library, const Json& request);

}
