#pragma once
#include <string_view>
#include "coach/questions/answer_families.hpp"

// How each family of questions is answered. By a plan of version 1 the service has worded some of them itself.
namespace tarnivel::coach::families {

Result<Json> answer_timer(const QuestionInputs& in);
Result<Json> answer_fight_for_objective(const QuestionInputs& in);
Result<Json> answer_push(const QuestionInputs& in);
Result<Json> answer_ability_budget(const QuestionInputs& in);

Result<Json> answer_gank(const QuestionInputs& in);
Result<Json> answer_fight(const QuestionInputs& in);
Result<Json> answer_participation(const QuestionInputs& in);

Error invalid();  // for what can't be answered
Json answer_json(std::string_view kind, std::string_view voice_line, std::string_view caption, Json evidence);

}
