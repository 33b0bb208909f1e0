#pragma once
#include <optional>
#include "coach/questions/answer_families.hpp"
#include "coach/questions/live_answer.hpp"
#include "coach/questions/said.hpp"

// On the Howling Abyss all are in one lane: nobody has an opponent of his own or a way home, and there are neither
// monsters nor junglers.
namespace tarnivel::coach {

// What a question means there
Json plan_on_abyss(const Said& said, Json plan, const LiveMatch& match);

// None for what is answered as on any other map
std::optional<LiveAnswer> answer_on_abyss(const QuestionInputs& in);

}
