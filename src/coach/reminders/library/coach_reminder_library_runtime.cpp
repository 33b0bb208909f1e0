#include "coach/reminders/library/coach_reminder_library_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Result<> advance_reminder_library(const bridge::ServiceContext&) { return missing<"reminders: library">(); }
void rebuild_reminder_rules(const bridge::ServiceContext&) { missing<"reminders: rules of the library">(); }

}
