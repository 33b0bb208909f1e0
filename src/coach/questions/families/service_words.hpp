#pragma once
#include <string>
#include <string_view>
#include "coach/questions/answer_families.hpp"

namespace tarnivel::coach::families {

// The service has worded the answer itself.
Result<Json> answer_in_its_words(const QuestionInputs& in);
// The sentence on such ganks at his rank stays whole.
std::string finish_gank_caption(const QuestionInputs& in, std::string_view caption);

}
