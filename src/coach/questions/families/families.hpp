#pragma once
#include "coach/questions/answer_families.hpp"

// Families whose answers take more than a few lines, by their subjects: see the table in answer_families.cpp
namespace tarnivel::coach::families {

Result<Json> answer_timer(const QuestionInputs& in);
Result<Json> answer_fight_for_objective(const QuestionInputs& in);
Result<Json> answer_gank(const QuestionInputs& in);
Result<Json> answer_fight(const QuestionInputs& in);
Result<Json> answer_participation(const QuestionInputs& in);
Result<Json> answer_push(const QuestionInputs& in);
// What to do now: as the service says it, else the player's task, else what the moment calls for
Result<Json> answer_plan(const QuestionInputs& in);
Result<Json> answer_purchase(const QuestionInputs& in);

// "Stay bot or help top?": each is weighed as it would be alone.
Result<Json> answer_choice(const QuestionInputs& in);

// Whether the great monster is there, or appears so soon
bool is_there_within(const CoachLiveContext& context, std::string_view objective, double seconds);

}
