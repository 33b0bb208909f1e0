/*
 * Finds the settings entry that holds the reminder library, preferring the newer of two keys, and
 * reports whether a document is there and with which revision.
 */
#include "coach/reminders/library/coach_reminder_library_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

StoredLibraryKey stored_library_key(const settings::Settings& settings) {
    constexpr std::string_view newest = "coachReminderLibraryV4", older = "coachReminderLibraryV3";
    // The older key is also the answer when neither has a value; the second field tells that case
    // apart.
    const std::string_view key = settings.read_setting_value(newest) ? newest : older;
    const auto document = settings.read_setting_value(key);
    return {std::string(key), static_cast<bool>(document), document["revision"].as_u64()};
}

Result<SharedLibrary> current_reminder_library(const bridge::ServiceContext&) {
    return missing<"reminders: library">();
}

Result<SharedLibrary> commit_reminder_library(const bridge::ServiceContext&, ReminderLibrary, const ReminderLibrary&) {
    return missing<"reminders: library">();
}

Result<> advance_reminder_execution_epoch(const bridge::ServiceContext&) { return missing<"reminders: library">(); }

void publish_reminder_rules_changed(const bridge::ServiceContext&) { missing<"reminders: rules of the library">(); }

}
