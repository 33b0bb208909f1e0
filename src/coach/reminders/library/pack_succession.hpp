#pragma once
#include "coach/reminders/library/library.hpp"

namespace tarnivel::coach {

// The rules of a pack's new revision take over what the player has made of those before: what he has switched off, and
// what he has marked and chosen in the library. Rules follow one another by their name, and by when they fire. Gives
// which of the new ones he has mastered.
std::vector<std::string> carry_rule_state(ReminderLibrary& library, const Json& old_rules, Json& new_rules,
                                          const std::vector<std::string>& old_mastered_ids);

}
