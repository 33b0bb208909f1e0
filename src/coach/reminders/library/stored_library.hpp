#pragma once
#include "coach/reminders/library/reminder_runtime.hpp"
#include "services/bridge/service_context.hpp"
#include "services/settings/settings.hpp"

// The user's library of reminders as the settings hold it. Without a coach, and so without a managed ReminderRuntime,
// all of this fails with "runtime_unavailable".
namespace tarnivel::coach {

StoredLibraryKey stored_library_key(const settings::Settings& settings);

// The library in force. It is made from older settings, or with the first rules, where there is none yet.
Result<SharedLibrary> current_reminder_library(const bridge::ServiceContext& context);

// Stores what was made of `old`, with the next revision; writes nothing when they are equal. Fails with
// "reminders_changed" when the library has moved on to a newer place meanwhile. Whoever changes the library holds the
// runtime's library_command_lock from his reading to here.
Result<SharedLibrary> commit_reminder_library(const bridge::ServiceContext& context, ReminderLibrary changed,
                                              const ReminderLibrary& old);

// Whether somebody has changed the older settings since the library was made of them: an older version of the program.
bool legacy_reminders_changed(const settings::Settings& settings, const ReminderLibrary& library);

// Every rule of the running match begins anew.
Result<> advance_reminder_execution_epoch(const bridge::ServiceContext& context);

}
