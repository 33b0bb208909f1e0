#include "coach/reminders/library/short_reminder.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

bool short_reminder_still_current(const ShortReminderState&, const Json&, double, std::uint64_t) {
    return missing<"reminders: short reminders", bool>();
}

}
