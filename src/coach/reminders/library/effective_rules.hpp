#pragma once
#include <optional>
#include <string_view>
#include "coach/reminders/library/library.hpp"

// Several decks can hold at once, and decks from packs often say the same, or something at the same moment. From all of
// them comes one list, in which everything is said once.
namespace tarnivel::coach {

struct RuleSelection {
    std::optional<std::string_view> champion;
    std::string_view role;  // every role unless it is one of the five
    std::string_view density;
};

// The rules to watch in a match. What the engine must know of each rule's deck is written into the rule:
//   _packDeckId, _deckEpoch, _builtinOverride
//   _packBoth        true when the player wants to hear all rules of this moment
//   _packSuppressed  the rules of other decks that this one speaks for: [{ruleId, text}]
Json resolve_effective_rules(const ReminderLibrary& library, const RuleSelection& selection);

// The same for lists of all rules in force, with those that are switched off
Json merge_applied_rules(const ReminderLibrary& library);

}
