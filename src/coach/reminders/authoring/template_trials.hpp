#pragma once
#include "coach/reminders/authoring/authoring_state.hpp"

// A ready-made reminder can be tried for one match.
namespace tarnivel::coach {

// "本局试用「…」" as the request that a page makes for it; null for another sentence
Json template_trial_request(std::string_view sentence);

// Offers it for a short time. The rules in force tell whether it is there already.
Result<Json> start_template_trial(AuthoringState& state, const AuthoringTurn& turn, const Json& rules_in_force,
                                  std::string_view match_session);

// An offer ends with its match; without one there is none.
void end_other_trials(AuthoringState& state, std::optional<std::string_view> match_session);

}
