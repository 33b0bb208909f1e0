#pragma once
#include "coach/questions/live_answer.hpp"
#include "coach/questions/objectives/objective_question.hpp"

namespace tarnivel::coach {

// Whether to take a great monster, to fight for it or to leave it. The answer counts who can be there; there is always
// one.
LiveAnswer answer_objective_question(const ObjectiveQuestion& question);

// What the team can have instead, on the map's other half
AnswerOption objective_trade(const ObjectiveQuestion& question);

}
