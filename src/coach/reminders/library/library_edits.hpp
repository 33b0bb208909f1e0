#pragma once
#include "coach/reminders/library/library_queries.hpp"

// Changes of a library's rules. Each of them holds as a whole: when it fails, the library is as it was.
namespace tarnivel::coach {

enum class CreatorDecks { protected_from_edits, editable };
// Replaces all rules of a deck, or all loose ones.
Result<> save_deck_reminders(ReminderLibrary& library, DeckId deck, Json rules,
                             CreatorDecks creator_decks = CreatorDecks::protected_from_edits);

// Gives the id of the rule that is in the deck then: an equal one isn't added again.
Result<std::string> add_rule_to_deck(ReminderLibrary& library, DeckId deck, Json rule);
Result<> move_rule_between_decks(ReminderLibrary& library, DeckId from, DeckId to, std::string_view rule_id);

// Remembers from which match's review a rule was saved. Fails with "reminder_source_missing" when there is no such
// rule.
Result<> add_review_source(ReminderLibrary& library, ReviewSource source);

// Forgets choices about rules that are gone.
void prune_library_references(ReminderLibrary& library);

// Both fail with "reminder_revision_exhausted" at the end of their numbers.
Result<> bump_execution_epoch(ReminderLibrary& library);  // for changes of what a running match evaluates
Result<> bump_revision(ReminderLibrary& library);

}
