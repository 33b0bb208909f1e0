#pragma once
#include "coach/reminders/authoring/authoring_state.hpp"

namespace tarnivel::coach {

// One text can describe several reminders, up to a whole lesson. What is understood of it becomes one rule with
// branches; the rest is listed, so that nothing is lost silently.
Json apply_parsed_reminder_drafts(AuthoringState& state, const AuthoringTurn& turn, const PendingParse& parse,
                                  const Json& result);

}
