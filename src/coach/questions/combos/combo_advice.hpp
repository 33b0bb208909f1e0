#pragma once
#include "coach/questions/answer_families.hpp"

namespace tarnivel::coach {

// Which combo the player can use now: one that he hasn't heard in this conversation, and the offer of another.
Json advise_combo(const QuestionInputs& in);

// The plan as the next question should find it: with what the player was offered, and what he has heard
Json plan_after_advice(Json plan, const Json& answer);

}
