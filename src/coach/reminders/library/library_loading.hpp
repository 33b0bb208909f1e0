#pragma once
#include <optional>
#include "coach/reminders/library/library.hpp"

// Libraries of all the forms that the settings may hold. What older forms lack is filled in, and the result is checked;
// nothing is written back.
namespace tarnivel::coach {

// What the settings held before there were libraries of today's form; null where there is nothing.
struct LegacyReminders {
    Json library_v3, library_v2, library_v1, custom_rules;
};

Result<ReminderLibrary> load_reminder_library(const Json& document);

// The first library of a user, from what he had before
Result<ReminderLibrary> upgrade_library_v3(const LegacyReminders& legacy);

// They tell whether the older settings have changed since a library was made from them.
std::string legacy_library_fingerprint(const LegacyReminders& legacy);
std::string legacy_library_fingerprint_v3(const LegacyReminders& legacy);  // of the older library too

// The library in the form that older versions of the program read; nothing when it holds more than they know.
std::optional<Json> library_as_v2_document(const ReminderLibrary& library);

}
