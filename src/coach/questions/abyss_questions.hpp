#pragma once
#include <optional>
#include "coach/questions/answer_families.hpp"
#include "coach/questions/live_answer.hpp"

// On the Howling Abyss all are in one lane: nobody has an opponent of his own or a way home, and there are neither
// monsters nor junglers.
namespace tarnivel::coach {

// What a question means there
Json plan_on_abyss(std::string_view words, Json plan, const LiveMatch& match, const Json& facts);

// None for what is answered as on any other map
std::optional<LiveAnswer> answer_on_abyss(const QuestionInputs& in);

}
