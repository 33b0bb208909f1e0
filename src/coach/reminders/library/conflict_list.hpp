#pragma once
#include <span>
#include <string_view>
#include "coach/reminders/library/library.hpp"

namespace tarnivel::coach {

// What the rules of several decks repeat of each other, and of the program's own reminders that are switched on:
// {conflicts, conflictChoices, builtinOverrides}. The request names the decks (`deckIds`, `deckId`); without `deckIds`
// the decks of a champion (`championKey`) count, or of all. With an `item` it also brings a pack, as import_pack takes
// it: then the answer counts it in, and has a `preview` {pack, replacesDeckId, updatesDeckId}.
Result<Json> find_deck_conflicts(const ReminderLibrary& library, const Json& request,
                                 std::span<const std::string_view> disabled_system_reminders);

}
