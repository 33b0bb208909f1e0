#include "services/recording/moments/reminder_capture.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Json handle_reminder_capture(Recorder&, std::string_view, const Json&, const Scope&) {
    return missing<"recording: moments of reminders", Json>();
}

}
