#include "services/recording/recording.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<> init_recording_preferences(settings::Settings&) { return missing<"recording: preferences">(); }
RecordingRuntime::RecordingRuntime(const bridge::ServiceContext&) { missing<"recording: runtime">(); }
void RecordingRuntime::apply_smooth_mode() { missing<"recording: smooth mode">(); }
bool RecordingRuntime::record_live_reminder_delivery(std::string_view, const Json&) {
    return missing<"recording: moments of reminders", bool>();
}
void RecordingRuntime::record_live_reminder_moment(std::uint64_t, const Json&, const Json&) {
    missing<"recording: moments of reminders">();
}
void RecordingRuntime::append_runtime_decision_event(Json) { missing<"recording: events of decisions">(); }
void RecordingRuntime::record_coach_note(Json) { missing<"recording: coach notes">(); }
Json RecordingRuntime::state_payload() const { return missing<"recording: its state", Json>(); }
Result<> RecordingRuntime::shut_down(const Scope&, std::string_view) { return missing<"recording: shutdown">(); }

Json run_recording_retention(const Json&) { return missing<"recording: clean-up of old recordings", Json>(); }

std::optional<std::string> highlight_kind_for_conditions(const Json&) {
    return missing<"recording: highlights of reminders", std::optional<std::string>>();
}

}
