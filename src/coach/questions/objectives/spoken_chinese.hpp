#pragma once
#include "coach/questions/live_answer.hpp"
#include "coach/questions/objectives/objective_question.hpp"

namespace tarnivel::coach {

// Players who speak Chinese hear the same verdict in shorter words: what, what to do, and why.
void speak_short_chinese(LiveAnswer& answer, const ObjectiveQuestion& question);

}
