#include "coach/reminders/engine/notice_acceptance.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

bool reminder_resource_accepts(const ReminderEngineState&, const Json&, std::uint64_t) {
    return missing<"reminders: acceptance of notices", bool>();
}

std::string_view reminder_voice_accepts(const ReminderEngineState&, const Json&, std::uint64_t) {
    missing<"reminders: acceptance of notices">();
    return "not_available";
}

bool notice_in_teaching_window(const ReminderEngineState&, const Json&) {
    return missing<"reminders: acceptance of notices", bool>();
}

bool coach_notice_rule_is_current(const CoachServices&, const Json&) {
    return missing<"reminders: rules in force", bool>();
}

Json lineup_notice_record(ReminderEngineState&, const LineupNotice&) {
    return missing<"reminders: records of notices", Json>();
}

}
