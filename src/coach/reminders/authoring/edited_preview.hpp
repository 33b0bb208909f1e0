#pragma once
#include "coach/reminders/authoring/authoring_state.hpp"

namespace tarnivel::coach {

// A preview can be changed in the editor before it is confirmed: what it says, when and how, but not what it is. Gives
// the list of rules with the changed one in its place.
Result<SharedRules> accept_edited_rule(const std::optional<PendingDialogue>& dialogue, const AuthoringTurn& turn,
                                       const SharedRules& rules);

}
