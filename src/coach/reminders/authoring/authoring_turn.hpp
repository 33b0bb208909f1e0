#pragma once
#include <functional>
#include "coach/reminders/authoring/authoring_state.hpp"

namespace tarnivel::coach {

// Stores the complete list of rules, or says why it can't.
using SaveRules = std::function<Result<>(const SharedRules& rules)>;

// One step in which the player makes, changes or takes back a reminder by saying or typing it. When it fails, the talk
// stands where it stood before.
Result<Json> run_reminder_authoring(AuthoringState& state, const AuthoringTurn& turn, const SaveRules& save);

}
