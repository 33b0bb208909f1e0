#pragma once
#include "base/core/json.hpp"
#include "coach/questions/question_words.hpp"

namespace tarnivel::coach {

// What he wants to know of the match's numbers: whose they are (`side`), which tower, buff or ability is meant, and
// whom he wants to kill or to protect where he asks for the strongest
void add_score_topic(Json& plan, const QuestionWords& said);

}
