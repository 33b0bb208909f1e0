#pragma once
#include <optional>
#include "base/core/json.hpp"
#include "coach/questions/question_words.hpp"

namespace tarnivel::coach {

// What the match can tell to "what do I do?" and to questions that are about none of the usual things, by what they
// name: "where do I stand in a fight?", "do they have more AP or AD?"
std::optional<Json> plan_of_situation(const Json& plan, const QuestionWords& said);

}
