#pragma once
#include "coach/reminders/library/reminder_runtime.hpp"
#include "services/bridge/service_context.hpp"

// How pages save rules. The caller holds the library_command_lock, and tells others afterwards.
namespace tarnivel::coach {

// `deckId` of a request; null means the loose rules. Fails with "reminder_deck_missing" for anything but a text.
Result<DeckId> deck_argument(const Json& request, std::string_view key = "deckId");

// Replaces the rules of a deck. Those that hold for the running match alone belong to the list.
Result<> save_edited_rules(const bridge::ServiceContext& context, const ReminderLibrary& library, const Json& request);

// The League client still shows how it went.
bool is_end_of_match(const bridge::ServiceContext& context);

// After a match: keeps rules that were made for it alone. Each stands for itself; gives {items, stopped}.
Result<Json> batch_save_session_reminders(const bridge::ServiceContext& context, SharedLibrary library,
                                          const Json& request);

}
