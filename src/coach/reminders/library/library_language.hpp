#pragma once
#include <string_view>
#include "coach/reminders/library/library.hpp"
#include "services/bridge/service_context.hpp"

// Ready-made reminders are stored in the language that they were installed in.
namespace tarnivel::coach {

// What the player hasn't reworded of them is told in this language from now on. Nothing else changes.
void translate_ready_made_texts(ReminderLibrary& library, std::string_view locale);

// The same for the stored library and the language that is in force, beside everything else
void translate_stored_reminders(const bridge::ServiceContext& context);

}
