#pragma once
#include "coach/reminders/library/reminder_runtime.hpp"
#include "services/bridge/service_context.hpp"
#include "services/settings/settings.hpp"

// The user's library of reminders as the settings hold it. All of this needs the managed ReminderRuntime.
namespace tarnivel::coach {

StoredLibraryKey stored_library_key(const settings::Settings& settings);

// The library in force. It is made from older settings, or with the first rules, where there is none yet.
Result<SharedLibrary> current_reminder_library(const bridge::ServiceContext& context);

// Stores what was made of `old`, with the next revision; writes nothing when they are equal. Fails with
// "reminders_changed" when the library has moved on to a newer place meanwhile.
Result<SharedLibrary> commit_reminder_library(const bridge::ServiceContext& context, ReminderLibrary changed,
                                              const ReminderLibrary& old);

// Every rule of the running match begins anew. Fails with "runtime_unavailable" without a coach.
Result<> advance_reminder_execution_epoch(const bridge::ServiceContext& context);

// Gives the running match the rules that are in force now, and tells all pages.
void publish_reminder_rules_changed(const bridge::ServiceContext& context);

}
