#pragma once
#include "coach/reminders/authoring/authoring_state.hpp"

// The service reads what can't be read here. It is asked between two turns: the first gives out a ticket, the second
// comes with the ticket and the answer.
namespace tarnivel::coach {

Json begin_parse(AuthoringState& state, const AuthoringTurn& turn);
Json take_parse_result(AuthoringState& state, const AuthoringTurn& turn);
Json close_parse(AuthoringState& state, const AuthoringTurn& turn);

}
